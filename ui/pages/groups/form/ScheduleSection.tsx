import { WEEKDAYS } from '../../../../common/schedule.ts';
import { useVerticalT } from '../../../shell/contexts/language.tsx';
import type { FormState } from '../../../shell/data/form.ts';
import { shortDayName } from '../../../shell/display/weekdays.ts';
import { Button, cx } from '../../../shell/kit/index.ts';
import { endsLater } from './checks.ts';
import { PerDayScheduleRow } from './PerDayScheduleRow.tsx';
import type { GroupValues } from './values.ts';
import { editDay, entryOf, onlineDays, toggleDay } from './week.ts';

interface ScheduleSectionProps {
  form: FormState<GroupValues>;
  /** The week was changed, and nobody tells the families. */
  isUntold?: boolean;
  /** Saving creates a Zoom meeting. */
  getsMeeting: boolean;
}

export function ScheduleSection({ form, isUntold, getsMeeting }: ScheduleSectionProps) {
  const t = useVerticalT();
  const { values, set, controls, mistaken } = form;
  const { days, deliveryMode, meetingUrl } = values;
  const lacksLink =
    deliveryMode === 'hybrid' &&
    !getsMeeting &&
    onlineDays(values).some(day => !(day.meetingUrl || meetingUrl).trim());
  const usualHelp = deliveryMode === 'hybrid' ? 'per_day_schedule_help_hybrid' : 'per_day_schedule_help';
  // In place of the help: further lines would move the field that is being typed in.
  const help = isUntold ? 'every_week' : usualHelp;
  return (
    <>
      <fieldset>
        <legend className="label required mb-1.5">{t('groups.form.schedule_days_label')}</legend>
        <div className="grid grid-cols-4 gap-2 sm:grid-cols-7">
          {WEEKDAYS.map(day => (
            <Button
              key={day}
              variant={days.includes(day) ? 'primary' : 'outline'}
              className="px-0"
              aria-pressed={days.includes(day)}
              onClick={() => set(toggleDay(values, day))}
            >
              {shortDayName(day, t)}
            </Button>
          ))}
        </div>
      </fieldset>
      {days.length > 0 && (
        <section className="well grid gap-2">
          <header className="mb-1">
            <h3 className="label">{t('groups.form.per_day_schedule_title')}</h3>
            <p className={cx('hint', isUntold && 'text-warning-ink')}>{t(`groups.form.${help}`)}</p>
          </header>
          {days.map(day => (
            <PerDayScheduleRow
              key={day}
              day={day}
              entry={entryOf(values, day)}
              deliveryMode={deliveryMode}
              controls={controls}
              isMistaken={mistaken === 'entries' && !endsLater(entryOf(values, day))}
              onChange={change => set(editDay(values, day, change))}
            />
          ))}
          {lacksLink && <p className="hint text-warning-ink">{t('groups.form.no_online_link')}</p>}
        </section>
      )}
    </>
  );
}
