import { type Occurrence, scheduledSlot } from '../../../common/occurrences.ts';
import type { LessonScheduleOverride as Override } from '../../../db/schema/index.ts';
import type { Misled } from '../../../host/lib/lessons/expectations.ts';
import type { SendResult } from '../../../host/lib/notifications/notice.ts';
import { type Translate, useLanguage, useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import type { Message } from '../../shell/data/errors.ts';
import { useAction } from '../../shell/data/operations.ts';
import { whileSending } from '../../shell/data/sending.tsx';
import { isolated, listStudents } from '../../shell/display/format.ts';
import { useConfirm } from '../../shell/kit/index.ts';

type ToCall = Awaited<ReturnType<typeof api.lessons.listMisled>>;

/** Says what misled families were told last. Families that were told the same share a line. */
export function linesOn({ misled, students }: ToCall, t: Translate) {
  const alike = Map.groupBy(misled, ({ told }) => JSON.stringify(told));
  return [...alike.values()].map(families => {
    const names = listStudents(
      families.map(({ name }) => name),
      students,
      t,
    );
    const [{ told }] = families as [Misled];
    if (typeof told === 'string') return t(`schedule.to_call.told_${told}`, { names });
    return t('schedule.to_call.told_moved', {
      names,
      date: isolated(told.date),
      time: isolated(told.time),
    });
  });
}

/** Shows who was told of a lesson's change. That takes half a minute, so the change's dialog has closed by then. */
export function useTellOutcome(occurrence: Occurrence) {
  const { t } = useLanguage();
  const nameMisled = useNameMisled(occurrence);
  const group = isolated(occurrence.groupName);

  async function follow(overrideId: string, notify: boolean) {
    const notification = await api.lessons.awaitNotice(overrideId).catch(() => undefined);
    const toCall = await findMisled(occurrence);
    // Without messages, the user tells the families himself, and if another desk has undone the change, nobody had to
    // hear of it. So only those count whom a message misleads.
    const matters = ({ told }: Misled) => told !== 'nothing' || (notify && !notification?.wasUndone);
    return { notification, toCall: toCall && { ...toCall, misled: toCall.misled.filter(matters) } };
  }

  return useAction(
    async (override: Override, notify: boolean) => {
      const isLast = noteChange(override);
      const outcome = follow(override.id, notify);
      const text = t('schedule.notify.telling', { group });
      if (notify) await whileSending(text, outcome, ({ toCall }) => toCall?.misled.length === 0);
      return isLast() && outcome;
    },
    {
      done: ({ notification }, _, notify) => notification && summaryOf(notification, notify),
      after: ({ toCall }) => nameMisled(toCall),
    },
  );
}

/** Counts students, not messages, since many get both an e-mail and a WhatsApp message. */
function summaryOf({ results, wasUndone }: SendResult, notify: boolean): Message {
  if (wasUndone) return { key: 'schedule.notify.undone', tone: 'info' };
  if (!notify) return 'schedule.notify.silent';
  const byStudent = Map.groupBy(results, ({ recipient }) => recipient.studentId ?? recipient.email);
  const total = byStudent.size;
  const sent = [...byStudent.values()].filter(tried => tried.some(({ status }) => status === 'sent')).length;
  if (!total) return 'schedule.notify.no_recipients';
  if (sent === total) return { key: 'schedule.notify.all_sent', params: { count: total } };
  return { key: 'schedule.notify.partial', params: { sent, total }, tone: 'warning' };
}

/** Undoes a change, and names the families that were told of it. */
export function useUndo(occurrence: Occurrence, ending: { close: () => void; after: () => void }) {
  const t = useVerticalT();
  const nameMisled = useNameMisled(occurrence);
  const again = t('schedule.to_call.again'); // phone calls aren't stored
  return useAction(({ id }: Override) => api.lessons.revertOverride(id, null), {
    done: () => ({ key: 'schedule.revert.success', lines: [again] }),
    failed: 'schedule.revert.err',
    close: ending.close,
    after(reverted) {
      const isLast = noteChange(reverted);
      findMisled(occurrence).then(toCall => {
        if (isLast()) nameMisled(toCall, again);
      });
      return ending.after();
    },
  });
}

/** Each lesson's last change in this window. */
const lastChanges = new Map<string, string>();

/**
 * Returns whether the change is still the last one. If the lesson is changed again while messages are going out, only
 * the last change names whom to call: the others would name families that are just being told.
 */
function noteChange({ id, groupId, originalDate }: Override) {
  const lesson = `${groupId} ${originalDate}`;
  lastChanges.set(lesson, id);
  return () => lastChanges.get(lesson) === id;
}

/** Undefined if the database can't be reached. */
function findMisled(occurrence: Occurrence): Promise<ToCall | undefined> {
  const { groupId, originalDate } = scheduledSlot(occurrence);
  return api.lessons.listMisled({ groupId, originalDate }).catch(() => undefined);
}

/** Shows a dialog with the families to call, unless there are none. */
function useNameMisled(occurrence: Occurrence) {
  const { t } = useLanguage();
  const confirm = useConfirm();

  function describe(toCall?: ToCall) {
    const takesPlace = toCall?.takesPlace;
    const lesson = {
      group: isolated(occurrence.groupName),
      date: isolated(takesPlace?.date ?? scheduledSlot(occurrence).originalDate),
      time: isolated(takesPlace?.time ?? ''),
    };
    if (!toCall) return [t('schedule.to_call.look_later', lesson)];
    return [t(`schedule.to_call.${takesPlace ? 'takes_place' : 'off'}`, lesson), ...linesOn(toCall, t)];
  }

  return async (toCall: ToCall | undefined, remark?: string) => {
    if (toCall?.misled.length === 0) return;
    await confirm({
      isMessage: true,
      title: t(toCall ? 'common.call_them' : 'schedule.to_call.unknown'),
      body: (
        <div className="grid gap-2">
          {[...describe(toCall), remark].map(line => line && <p key={line}>{line}</p>)}
        </div>
      ),
    });
  };
}
