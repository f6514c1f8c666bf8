import { Blend, MapPin, Video } from 'lucide-react';
import { useVerticalT } from '../../../shell/contexts/language.tsx';
import { MeetingFields, type MeetingFieldsProps } from './MeetingFields.tsx';
import { entryOf } from './week.ts';

const MODES = [
  ['offline', MapPin],
  ['online', Video],
  ['hybrid', Blend],
] as const;

export function DeliveryModeSection(props: MeetingFieldsProps) {
  const t = useVerticalT();
  const { form } = props;
  const { deliveryMode, days } = form.values;
  const lacksOnlineDay =
    deliveryMode === 'hybrid' &&
    days.length > 0 &&
    !days.some(day => entryOf(form.values, day).mode === 'online');
  return (
    <>
      <fieldset>
        <legend className="label">{t('groups.form.delivery_mode_label')}</legend>
        <div className="my-1.5 grid grid-cols-3 gap-2">
          {MODES.map(([mode, Icon]) => (
            <button
              key={mode}
              type="button"
              className="choice h-11"
              aria-pressed={mode === deliveryMode}
              onClick={() => form.set({ deliveryMode: mode })}
            >
              <Icon />
              {t(`groups.form.delivery_mode_${mode}`)}
            </button>
          ))}
        </div>
        <p className="hint">
          {t(`groups.form.delivery_mode_help_${deliveryMode}`)} {t('groups.form.delivery_mode_every_week')}
        </p>
      </fieldset>
      {lacksOnlineDay && <p className="banner tone-warning">{t('groups.form.no_online_day')}</p>}
      {deliveryMode !== 'offline' && <MeetingFields {...props} />}
    </>
  );
}
