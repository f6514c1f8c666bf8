import { CalendarClock, CalendarX } from 'lucide-react';
import type { ComponentProps, ReactNode } from 'react';
import type { Occurrence } from '../../../common/occurrences.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { useAuthz } from '../../shell/contexts/session.tsx';
import { api } from '../../shell/data/api.ts';
import { type FormPart, fieldsOver } from '../../shell/data/form.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { isolated } from '../../shell/display/format.ts';
import { Checkbox, cx, Field, FormDialog, Textarea } from '../../shell/kit/index.ts';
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
  const { groupId, groupName, teacherName } = occurrence;
  const { role } = useAuthz();
  const { data: reach } = useOperation(() => api.lessons.findReach({ groupId, event }), [groupId, event], {
    silent: true,
  });

  /** While WhatsApp is on as well, "e-mail" would be taken for all that families get. */
  const boxLabels = {
    both: 'schedule.notify.message',
    whatsapp: 'schedule.notify.only_whatsapp',
    email: `${texts}.notify`,
    nothing: `${texts}.notify`,
  } as const;

  /** Whom the messages reach. The teacher gets none, so the desk has to tell him. */
  function describeReach() {
    if (!reach?.students) return;
    const families = t(`schedule.notify.by_${reach.by}`, { count: reach.reached, total: reach.students });
    if (reach.by === 'nothing' || role === 'teacher' || !teacherName) return families;
    return `${families} ${t('schedule.notify.teacher_untold', { teacher: isolated(teacherName) })}`;
  }

  /** Hints keep their place, so that nothing moves as the box is ticked. */
  const ifNotified = (hint?: string) => hint && <span className={cx(!notify && 'invisible')}>{hint}</span>;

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
      <Field label={t(`${texts}.reason`)} hint={ifNotified(t('schedule.notify.reason_is_sent'))}>
        <Textarea {...bind('reason')} rows={3} placeholder={t(`${texts}.reason_placeholder`)} />
      </Field>
      <Checkbox
        checked={notify}
        onChange={checked => form.set({ notify: checked })}
        label={t(boxLabels[reach?.by ?? 'email'])}
        hint={ifNotified(describeReach())}
      />
    </FormDialog>
  );
}
