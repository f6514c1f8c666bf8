import { type Occurrence, scheduledSlot } from '../../../common/occurrences.ts';
import { api } from '../../shell/data/api.ts';
import { getToCall, setToCall, type ToCall } from '../../shell/data/untold.tsx';

/** Puts a lesson that was changed here first on the list. Returns how many families have to be called. */
export async function listToCall(occurrence: Occurrence, notify = true) {
  const { groupId, originalDate } = scheduledSlot(occurrence);
  const lesson = { groupId, originalDate, groupName: occurrence.groupName, notify };
  const found = await findFamilies(lesson);
  const others = getToCall().filter(
    other => other.groupId !== groupId || other.originalDate !== originalDate,
  );
  setToCall([{ ...lesson, found, changedAt: performance.now() }, ...others]);
  return found?.misled.length;
}

/** A colleague may undo a change while its families are called. */
export async function askAgain() {
  for (const lesson of getToCall())
    findFamilies(lesson).then(
      found =>
        found && setToCall(getToCall().map(other => (other === lesson ? { ...lesson, found } : other))),
    );
}

/** Undefined if they can't be found out now. */
async function findFamilies({ groupId, originalDate, notify }: Omit<ToCall, 'changedAt'>) {
  const answer = await api.lessons.listMisled({ groupId, originalDate }).catch(() => undefined);
  return answer && { ...answer, misled: answer.misled.filter(({ told }) => notify || told !== 'nothing') };
}
