import { CalendarClock, CalendarX } from 'lucide-react';
import type { ComponentProps, ReactNode } from 'react';
import type { Occurrence } from '../../../common/occurrences.ts';
import type { LessonScheduleOverride as Override } from '../../../db/schema/index.ts';
import type { LessonNews, Misled } from '../../../host/lib/lessons/expectations.ts';
import type { SendResult } from '../../../host/lib/notifications/notice.ts';
import { useVerticalT, type VerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import type { Message } from '../../shell/data/errors.ts';
import { type FormPart, fieldsOver } from '../../shell/data/form.ts';
import { useAction, useOperation } from '../../shell/data/operations.ts';
import { Checkbox, Field, FormDialog, Textarea } from '../../shell/kit/index.ts';
import { tellNews } from './news.ts';
import { TitleWithIcon } from './TitleWithIcon.tsx';

/** While `notify` is null, the user hasn't decided: families are then told only of lessons that aren't over. */
export const NOTICE_DEFAULTS = { reason: '', notify: null as boolean | null };
type Notice = typeof NOTICE_DEFAULTS;

const LOOKS = {
  cancel: { icon: CalendarX, tone: 'danger', event: 'lesson_cancelled' },
  reschedule: { icon: CalendarClock, tone: 'warning', event: 'lesson_rescheduled' },
} as const;

interface NoticeDialogProps {
  change: keyof typeof LOOKS;
  form: ComponentProps<typeof FormDialog>['form'] & FormPart<Notice>;
  occurrence: Occurrence;
  /** Whether the families will be told. */
  notify: boolean;
  /** Says which lesson it is. */
  summary: ReactNode;
  /** The fields above the reason. */
  children?: ReactNode;
}

/** For changes of a lesson that families are told of. */
export function NoticeDialog({ change, form, occurrence, notify, summary, children }: NoticeDialogProps) {
  const t = useVerticalT();
  const { bind } = fieldsOver(form.values, form.set, form);
  const texts = `schedule.${change}` as const;
  const { event, ...look } = LOOKS[change];
  const { groupId, groupName } = occurrence;
  const { data: reach } = useOperation(() => api.lessons.findReach({ groupId, event }), [groupId, event], {
    silent: true,
  });
  return (
    <FormDialog
      form={form}
      title={<TitleWithIcon {...look}>{t(`${texts}.title`)}</TitleWithIcon>}
      description={t(`${texts}.subtitle`)}
      submitLabel={t(`${texts}.confirm`)}
      busyLabel={t(`${texts}.confirm`)}
      cancelLabel={change === 'cancel' ? t('common.back') : undefined}
      dangerous={change === 'cancel'}
    >
      <div className="well text-ink-2">
        <p className="font-medium text-ink">{groupName}</p>
        {summary}
      </div>
      {children}
      <Field label={t(`${texts}.reason`)}>
        <Textarea {...bind('reason')} rows={3} placeholder={t(`${texts}.reason_placeholder`)} />
      </Field>
      <Checkbox
        checked={notify}
        onChange={checked => form.set({ notify: checked })}
        label={t(reach?.by === 'whatsapp' ? 'schedule.notify.only_whatsapp' : `${texts}.notify`)}
        hint={
          reach?.students
            ? t(`schedule.notify.by_${reach.by}`, { count: reach.reached, total: reach.students })
            : undefined
        }
      />
    </FormDialog>
  );
}

/** Shows how many students were reached. That takes seconds, so the dialog has closed by then. */
export function useTellReached(occurrence: Occurrence) {
  const t = useVerticalT();
  return useAction(({ id }: Override, _notify: boolean) => api.lessons.awaitNotice(id), {
    done: (reached, _, notify) => describeReach(reached, occurrence, notify, t),
    failed: 'schedule.news.unknown',
  });
}

interface Reached {
  notification: SendResult;
  news: LessonNews | null;
}

/**
 * Counts students, not messages, since many get both an e-mail and a WhatsApp message. If no messages were wanted, asks
 * the user to call only families that have got a message which is no longer true.
 */
function describeReach(
  { notification: { results, wasUndone }, news }: Reached,
  occurrence: Occurrence,
  notify: boolean,
  t: VerticalT,
): Message {
  const matters = ({ told }: Misled) => notify || told !== 'nothing';
  const ours = news && { ...news, misled: news.misled.filter(matters) };
  const tell = (head: Message & object) => tellNews(head, occurrence, ours, t);
  if (wasUndone) return tell({ key: 'schedule.notify.undone' });
  if (!notify) return tell({ key: 'schedule.notify.silent' });
  const byStudent = Map.groupBy(results, ({ recipient }) => recipient.studentId ?? recipient.email);
  const total = byStudent.size;
  const sent = [...byStudent.values()].filter(tried => tried.some(({ status }) => status === 'sent')).length;
  if (!total) return tell({ key: 'schedule.notify.no_recipients' });
  if (sent === total) return tell({ key: 'schedule.notify.all_sent', params: { count: total } });
  return tell({ key: 'schedule.notify.partial', params: { sent, total }, tone: 'warning' });
}
