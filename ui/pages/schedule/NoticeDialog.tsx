import { CalendarClock, CalendarX } from 'lucide-react';
import type { ComponentProps, ReactNode } from 'react';
import type { SendResult } from '../../../host/lib/notifications/notice.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import type { Message } from '../../shell/data/errors.ts';
import { fieldsOver } from '../../shell/data/form.ts';
import { Checkbox, Field, FormDialog, Textarea } from '../../shell/kit/index.ts';
import { TitleWithIcon } from './TitleWithIcon.tsx';

export const NOTICE_DEFAULTS = { reason: '', notify: true };
type Notice = typeof NOTICE_DEFAULTS;

const LOOKS = {
  cancel: { icon: CalendarX, tone: 'danger' },
  reschedule: { icon: CalendarClock, tone: 'warning' },
} as const;

interface NoticeDialogProps {
  change: keyof typeof LOOKS;
  form: ComponentProps<typeof FormDialog>['form'] & {
    values: Notice;
    set: (changes: Partial<Notice>) => void;
  };
  groupName: string;
  /** Which of the group's lessons it is. */
  summary: ReactNode;
  /** The fields above the reason. */
  children?: ReactNode;
}

/** The dialog of a change that the families hear of. */
export function NoticeDialog({ change, form, groupName, summary, children }: NoticeDialogProps) {
  const t = useVerticalT();
  const { bind, bindChecked } = fieldsOver(form.values, form.set);
  const texts = `schedule.${change}` as const;
  return (
    <FormDialog
      form={form}
      title={<TitleWithIcon {...LOOKS[change]}>{t(`${texts}.title`)}</TitleWithIcon>}
      description={t(`${texts}.subtitle`)}
      submitLabel={t(`${texts}.confirm`)}
      busyLabel={t(`${texts}.confirm`)}
      dangerous={change === 'cancel'}
    >
      <div className="well text-ink-2">
        <p className="font-medium text-ink">{groupName}</p>
        {summary}
      </div>
      <fieldset className="contents" disabled={form.busy}>
        {children}
        <Field label={t(`${texts}.reason`)}>
          <Textarea {...bind('reason')} rows={3} placeholder={t(`${texts}.reason_placeholder`)} />
        </Field>
        <Checkbox {...bindChecked('notify')} label={t(`${texts}.notify`)} hint={t(`${texts}.notify_hint`)} />
      </fieldset>
    </FormDialog>
  );
}

/** Counts students, not messages: one who got the mail and the WhatsApp message was reached once. */
export function noticeSummary({ results }: SendResult): Message {
  const countStudents = (some: SendResult['results']) =>
    new Set(some.map(({ recipient }) => recipient.studentId ?? recipient.email)).size;
  const total = countStudents(results);
  const sent = countStudents(results.filter(({ status }) => status === 'sent'));
  if (!total) return 'schedule.notify.no_recipients';
  if (sent === total) return { key: 'schedule.notify.all_sent', params: { count: sent } };
  return { key: 'schedule.notify.partial', params: { sent, total }, tone: 'warning' };
}
