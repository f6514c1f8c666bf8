import { weekdayKey } from '../../../../common/schedule.ts';
import type { DeliveryMode, Weekday } from '../../../../db/schema/index.ts';
import { useLanguage } from '../../../shell/contexts/language.tsx';
import { fieldsOver } from '../../../shell/data/form.ts';
import { type Controls, Input, LinkInput, Select, TimeInput, useEndAlong } from '../../../shell/kit/index.ts';
import type { DayEntry } from './week.ts';

interface PerDayScheduleRowProps {
  day: Weekday;
  entry: DayEntry;
  deliveryMode: DeliveryMode;
  controls: Controls;
  /** The end isn't after the start. */
  isMistaken: boolean;
  onChange: (change: Partial<DayEntry>) => void;
}

const DAY_MODES = ['offline', 'online'] as const;

export function PerDayScheduleRow({
  day,
  entry,
  deliveryMode,
  controls,
  isMistaken,
  onChange,
}: PerDayScheduleRowProps) {
  const { t } = useLanguage();
  const { bind } = fieldsOver(entry, onChange, { controls, mistaken: isMistaken ? 'endTime' : undefined });
  const withEnd = useEndAlong(entry.startTime, entry.endTime, (startTime, endTime) =>
    onChange({ startTime, endTime }),
  );
  const name = t(`groups.form.day_${weekdayKey(day)}`);
  return (
    <fieldset className="flex min-w-0 flex-wrap items-center gap-2" aria-label={name}>
      <span className="w-20 font-medium">{name}</span>
      <TimeInput
        {...bind('startTime')}
        {...withEnd}
        className="w-30"
        aria-label={t('groups.form.day_start_aria', { day: name })}
      />
      <span className="faint -mx-1" aria-hidden>
        –
      </span>
      <TimeInput
        {...bind('endTime')}
        start={entry.startTime}
        className="w-30"
        aria-label={t('groups.form.day_end_aria', { day: name })}
      />
      {deliveryMode === 'hybrid' ? (
        <>
          <Select
            {...bind('mode')}
            className="w-29"
            aria-label={t('groups.form.delivery_mode_label')}
            options={DAY_MODES.map(value => ({ value, label: t(`groups.form.delivery_mode_${value}`) }))}
          />
          {entry.mode === 'online' ? (
            <LinkInput
              {...bind('meetingUrl')}
              className="min-w-36 flex-1"
              aria-label={t('groups.form.meeting_url_label')}
              placeholder={t('groups.form.meeting_url_placeholder')}
            />
          ) : (
            <Input
              {...bind('location')}
              className="min-w-36 flex-1"
              aria-label={t('groups.form.location_label')}
              placeholder={t('groups.form.location_placeholder')}
            />
          )}
        </>
      ) : (
        <span className="hint ps-1">{t(`groups.form.per_day_${deliveryMode}_note`)}</span>
      )}
    </fieldset>
  );
}
