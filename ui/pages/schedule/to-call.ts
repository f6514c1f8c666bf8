import { now } from '../../../common/clock.ts';
import { today } from '../../../common/day.ts';
import { type Occurrence, scheduledSlot } from '../../../common/occurrences.ts';
import type { LessonScheduleOverride as Override } from '../../../db/schema/index.ts';
import { api } from '../../shell/data/api.ts';
import { changeToCall, getToCall, type KeptLesson, type ToCall } from '../../shell/data/untold.tsx';

/**
 * Puts a lesson that was changed here first on the list, once its messages are out. It is kept at once, since the power
 * may fail before. Returns how many families have to be called.
 */
export async function listChanged(occurrence: Occurrence, notify = true) {
  const { groupId, originalDate } = scheduledSlot(occurrence);
  const lesson = { groupId, originalDate, groupName: occurrence.groupName };
  if (notify) putFirst(lesson);
  const found = await findFamilies(lesson);
  if (notify) return putFirst(lesson, found);
  // The user tells the families himself, so only those count whom an earlier message misleads.
  const misinformed = found?.misled.filter(({ told }) => told !== 'nothing') ?? [];
  return putFirst({ ...lesson, studentIds: misinformed.map(({ studentId }) => studentId) }, found);
}

/** The changes of a group's lessons were made before this student got his seat, so nobody has told his family. */
export async function listNewcomer({ groupId, studentId }: Record<'groupId' | 'studentId', string>) {
  const range = { groupId, from: today(), withMovedIn: true };
  const changes = await api.lessons.listOverrides(range).catch(() => []);
  for (const { originalDate } of changes.filter(isToCome)) {
    const found = await findFamilies({ groupId, originalDate });
    if (!found?.misled.some(family => family.studentId === studentId)) continue;
    const lesson = { groupId, originalDate, groupName: found.groupName };
    const listed = getToCall().find(other => isSame(other, lesson));
    const studentIds = listed ? listed.studentIds?.concat(studentId) : [studentId];
    putFirst({ ...lesson, studentIds }, found);
  }
}

/** A colleague may undo a change while its families are called. */
export async function askAgain(lessons = getToCall()) {
  for (const lesson of lessons)
    findFamilies(lesson).then(found =>
      changeToCall(kept =>
        kept.map(other => (other === lesson ? withFamilies(lesson, found ?? lesson.found ?? null) : other)),
      ),
    );
}

type Lesson = Pick<KeptLesson, 'groupId' | 'originalDate'>;

const isSame = (one: Lesson, other: Lesson) =>
  one.groupId === other.groupId && one.originalDate === other.originalDate;

const isToCome = ({ originalDate, originalStartTime, newDate, newStartTime }: Override) =>
  [`${originalDate}T${originalStartTime}`, `${newDate}T${newStartTime}`].some(hour => new Date(hour) > now());

/** Null if they can't be found out now. */
const findFamilies = ({ groupId, originalDate }: Lesson) =>
  api.lessons.listMisled({ groupId, originalDate }).catch(() => null);

function putFirst(lesson: KeptLesson, found?: ToCall['found']) {
  const listed = withFamilies({ ...lesson, changedAt: performance.now() }, found);
  changeToCall(kept => [listed, ...kept.filter(other => !isSame(other, lesson))]);
  return listed.found?.misled.length;
}

function withFamilies(lesson: ToCall, found: ToCall['found']): ToCall {
  const counts = ({ studentId }: { studentId: string }) => lesson.studentIds?.includes(studentId) ?? true;
  return { ...lesson, found: found && { ...found, misled: found.misled.filter(counts) } };
}
