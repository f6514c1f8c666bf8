import type { Occurrence } from '../../../common/occurrences.ts';
import type { LessonScheduleOverride as Override } from '../../../db/schema/index.ts';
import type { SendResult } from '../../../host/lib/notifications/notice.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { type Message, toastMessage } from '../../shell/data/errors.ts';
import { useAction } from '../../shell/data/operations.ts';
import { whileSending } from '../../shell/data/untold.tsx';
import { listChanged } from './to-call.ts';

/** Shows who was told of a lesson's change. That takes half a minute, so the change's dialog has closed by then. */
export function useTellOutcome(occurrence: Occurrence) {
  const t = useVerticalT();

  async function follow(overrideId: string, notify: boolean) {
    const listed = listChanged(occurrence, notify);
    const notification = await api.lessons.awaitNotice(overrideId).catch(() => undefined);
    await listed;
    return notification;
  }

  return useAction(
    ({ id }: Override, notify: boolean) => {
      const outcome = follow(id, notify);
      return notify ? whileSending(outcome, t('schedule.notify.telling')) : outcome;
    },
    { done: (notification, _, notify) => notification && summaryOf(notification, notify) },
  );
}

/** Counts students, not messages, since many get both an e-mail and a WhatsApp message. */
function summaryOf({ results, outages: why, wasUndone }: SendResult, notify: boolean): Message {
  if (wasUndone) return { key: 'schedule.notify.undone', tone: 'info' };
  if (!notify) return 'schedule.notify.silent';
  const byStudent = Map.groupBy(results, ({ recipient }) => recipient.studentId ?? recipient.email);
  const total = byStudent.size;
  const sent = [...byStudent.values()].filter(tried => tried.some(({ status }) => status === 'sent')).length;
  if (!total) return 'schedule.notify.no_recipients';
  if (sent === total) return { key: 'schedule.notify.all_sent', params: { count: total }, why };
  return { key: 'schedule.notify.partial', params: { sent, total }, why, tone: 'warning' };
}

export function useUndo(occurrence: Occurrence, ending: { close: () => void; after: () => void }) {
  const t = useVerticalT();

  async function warn() {
    const count = await listChanged(occurrence);
    if (count) toastMessage(t('schedule.to_call.count', { count }), 'warning');
  }

  return useAction(({ id }: Override) => api.lessons.revertOverride(id, null), {
    done: 'schedule.revert.success',
    failed: 'schedule.revert.err',
    close: ending.close,
    after() {
      warn();
      return ending.after();
    },
  });
}
