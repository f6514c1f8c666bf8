import { CalendarClock, CalendarX } from 'lucide-react';
import type { ComponentProps, ReactNode } from 'react';
import {
  isMailSetUp,
  isWhatsAppSetUp,
  type SettingsRecord,
  WHATSAPP_SETTINGS_KEY,
} from '../../../common/centre-settings.ts';
import type { Occurrence } from '../../../common/occurrences.ts';
import type { SendResult } from '../../../host/lib/notifications/notice.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import type { Message } from '../../shell/data/errors.ts';
import { type FormPart, fieldsOver } from '../../shell/data/form.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { listNames } from '../../shell/display/format.ts';
import { Checkbox, Field, FormDialog, Textarea } from '../../shell/kit/index.ts';
import { aboutLesson } from './lesson-change.tsx';
import { TitleWithIcon } from './TitleWithIcon.tsx';

export const NOTICE_DEFAULTS = { reason: '', notify: true };
type Notice = typeof NOTICE_DEFAULTS;

const LOOKS = {
  cancel: { icon: CalendarX, tone: 'danger', event: 'lesson_cancelled' },
  reschedule: { icon: CalendarClock, tone: 'warning', event: 'lesson_rescheduled' },
} as const;

interface NoticeDialogProps {
  change: keyof typeof LOOKS;
  form: ComponentProps<typeof FormDialog>['form'] & FormPart<Notice>;
  groupName: string;
  /** Which of the group's lessons it is. */
  summary: ReactNode;
  /** The fields above the reason. */
  children?: ReactNode;
}

/** The dialog of a change that the families hear of. */
export function NoticeDialog({ change, form, groupName, summary, children }: NoticeDialogProps) {
  const t = useVerticalT();
  const { bind, bindChecked } = fieldsOver(form.values, form.set, form);
  const texts = `schedule.${change}` as const;
  const { event, ...look } = LOOKS[change];
  const { data: channels } = useOperation(() => loadChannels(event), [event], { silent: true });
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
      <fieldset className="contents" disabled={form.busy}>
        {children}
        <Field label={t(`${texts}.reason`)}>
          <Textarea {...bind('reason')} rows={3} placeholder={t(`${texts}.reason_placeholder`)} />
        </Field>
        <Checkbox
          {...bindChecked('notify')}
          label={t(channels === 'whatsapp' ? 'schedule.notify.only_whatsapp' : `${texts}.notify`)}
          hint={
            channels && t(channels === 'email' ? `${texts}.notify_hint` : `schedule.notify.by_${channels}`)
          }
        />
      </fieldset>
    </FormDialog>
  );
}

type Event = (typeof LOOKS)[keyof typeof LOOKS]['event'];

/** Which of the centre's channels tell of it. */
async function loadChannels(event: Event) {
  const [mail, whatsApp]: [SettingsRecord, SettingsRecord<typeof WHATSAPP_SETTINGS_KEY>] = await Promise.all([
    api.settings.get(),
    api.settings.get(WHATSAPP_SETTINGS_KEY),
  ]);
  const byWhatsApp = isWhatsAppSetUp(whatsApp) && whatsApp.events?.[event] !== false;
  if (byWhatsApp) return isMailSetUp(mail) ? 'both' : 'whatsapp';
  return isMailSetUp(mail) ? 'email' : 'nothing';
}

/**
 * Counts students, not messages: one who got the mail and the WhatsApp message was reached once. Whoever may have heard
 * is called in any case: that it takes place, or that it doesn't.
 */
export function noticeSummary(
  { results, wasUndone }: SendResult,
  occurrence: Occurrence,
): Message | undefined {
  const byStudent = Map.groupBy(results, ({ recipient }) => recipient.studentId ?? recipient.email);
  const { told = [], missed = [] } = Object.groupBy(byStudent.values(), tried =>
    tried.some(({ status, isUnanswered }) => status === 'sent' || (wasUndone && isUnanswered))
      ? 'told'
      : 'missed',
  );
  const namesOf = (students: typeof told) =>
    listNames(students.map(([first]) => first?.recipient.name ?? ''));
  const { about, params } = aboutLesson(occurrence);
  if (wasUndone) {
    const key = 'schedule.notify.undone';
    const names = namesOf(told);
    return names ? { key, params: { ...params, names }, tone: 'warning', lasting: true, about } : undefined;
  }
  const total = byStudent.size;
  if (!total) return { key: 'schedule.notify.no_recipients', about };
  if (!missed.length) return { key: 'schedule.notify.all_sent', params: { count: total }, about };
  const counts = { sent: told.length, total, names: namesOf(missed) };
  return { key: 'schedule.notify.partial', params: counts, tone: 'warning', about };
}
