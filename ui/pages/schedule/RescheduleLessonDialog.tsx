import { today } from '../../../common/day.ts';
import { textOrNull } from '../../../common/input.ts';
import { scheduledSlot } from '../../../common/occurrences.ts';
import { isIsoDate, isTime } from '../../../common/schedule.ts';
import type { Move } from '../../../host/handlers/lessons.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useForm } from '../../shell/data/form.ts';
import { Banner, DateInput, Field, TimeInput, useEndAlong } from '../../shell/kit/index.ts';
import { type LessonChangeProps, SlotLine } from './lesson-change.tsx';
import { NOTICE_DEFAULTS, NoticeDialog } from './NoticeDialog.tsx';
import { useTellOutcome } from './outcome.ts';

export function RescheduleLessonDialog({ occurrence, onChanged, onClose }: LessonChangeProps) {
  const t = useVerticalT();
  const { originalDate, originalStartTime, originalEndTime } = occurrence;
  const wantsNotice = ({ notify, newDate }: typeof NOTICE_DEFAULTS & { newDate: string }) =>
    notify ?? [originalDate, newDate].some(day => day >= today());
  const tellOutcome = useTellOutcome(occurrence);
  const form = useForm({
    initial: {
      ...NOTICE_DEFAULTS,
      newDate: '',
      newStartTime: originalStartTime,
      newEndTime: originalEndTime,
    } satisfies Partial<Record<keyof Move, unknown>>,
    rules: ({ newDate, newStartTime: start, newEndTime: end }) => ({
      newDate:
        (!newDate && 'schedule.reschedule.err_date_required') ||
        (!isIsoDate(newDate) && 'schedule.reschedule.err_date_format'),
      newStartTime:
        (!start && 'schedule.reschedule.err_time_required') ||
        (!isTime(start) && 'schedule.reschedule.err_time_format') ||
        (newDate === originalDate &&
          start === originalStartTime &&
          !(end && end <= start) &&
          'schedule.reschedule.err_same_slot'),
      newEndTime:
        (!isTime(end || start) && 'schedule.reschedule.err_time_format') ||
        (end && end <= start && 'schedule.reschedule.err_end_before_start'),
    }),
    save: values =>
      api.lessons.reschedule({
        ...scheduledSlot(occurrence),
        ...values,
        reason: textOrNull(values.reason),
        notify: wantsNotice(values),
        withoutWaiting: true,
      }),
    failed: 'schedule.reschedule.err_generic',
    codes: { LESSON_OVERRIDE_EXISTS: 'schedule.reschedule.err_already' },
    close: onClose,
    after({ override }, values) {
      tellOutcome(override, wantsNotice(values));
      return onChanged();
    },
  });

  const { newStartTime, newEndTime } = form.values;
  const withEnd = useEndAlong(newStartTime, newEndTime, (newStartTime, newEndTime) =>
    form.set({ newStartTime, newEndTime }),
  );

  return (
    <NoticeDialog
      change="reschedule"
      form={form}
      occurrence={occurrence}
      notify={wantsNotice(form.values)}
      summary={
        <>
          {t('schedule.reschedule.from')}: <SlotLine occurrence={occurrence} />
        </>
      }
    >
      <div className="grid grid-cols-[4fr_3fr_3fr] gap-3 *:min-w-0">
        <Field label={t('schedule.reschedule.new_date')} required>
          <DateInput {...form.bind('newDate')} />
        </Field>
        <Field label={t('schedule.reschedule.new_start')} required>
          <TimeInput {...form.bind('newStartTime')} {...withEnd} />
        </Field>
        <Field label={t('schedule.reschedule.new_end')}>
          <TimeInput {...form.bind('newEndTime')} start={newStartTime} />
        </Field>
      </div>
      {isIsoDate(form.values.newDate) && form.values.newDate < today() && (
        <Banner tone="warning">{t('schedule.reschedule.day_over')}</Banner>
      )}
    </NoticeDialog>
  );
}
