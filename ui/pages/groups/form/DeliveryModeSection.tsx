import { Blend, MapPin, Video } from 'lucide-react';
import { useLanguage } from '../../../shell/contexts/language.tsx';
import type { FormState } from '../../../shell/data/form.ts';
import { MeetingFields } from './MeetingFields.tsx';
import type { GroupValues } from './values.ts';

const MODES = [
  ['offline', MapPin],
  ['online', Video],
  ['hybrid', Blend],
] as const;

export function DeliveryModeSection({ form }: { form: FormState<GroupValues> }) {
  const { t } = useLanguage();
  const { deliveryMode } = form.values;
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
        <p className="hint">{t(`groups.form.delivery_mode_help_${deliveryMode}`)}</p>
      </fieldset>
      {deliveryMode !== 'offline' && <MeetingFields form={form} />}
    </>
  );
}
