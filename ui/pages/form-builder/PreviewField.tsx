import { ChevronDown } from 'lucide-react';
import type { ComponentProps } from 'react';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { Field, Menu, MenuItem } from '../../shell/kit/index.ts';
import { BookingField, labelOf, toggled } from '../public-booking/index.ts';

/** Like the field of the booking form, but with a menu for multiple choices, to keep the preview short. */
export function PreviewField(props: ComponentProps<typeof BookingField>) {
  const { t, language } = useLanguage();
  const { field, options, answer, onAnswer, hideLabel } = props;
  if (field.type !== 'multiSelect') return <BookingField {...props} />;

  const label = labelOf(field, language);
  const chosen = Array.isArray(answer) ? answer : [];
  const names = options.filter(({ value }) => chosen.includes(value)).map(option => option.label);
  const trigger = (
    <button type="button" className="input select" aria-label={label}>
      <span>{names.join(', ') || t('form_builder.select_placeholder')}</span>
      <ChevronDown />
    </button>
  );
  const menu = (
    <Menu trigger={trigger} align="start">
      {options.length === 0 && (
        <MenuItem disabled onSelect={() => {}}>
          {t('common.no_results')}
        </MenuItem>
      )}
      {options.map(({ value, label }) => (
        <MenuItem
          key={value}
          selected={chosen.includes(value)}
          onSelect={() => onAnswer(toggled(chosen, value))}
        >
          {label}
        </MenuItem>
      ))}
    </Menu>
  );
  return hideLabel ? (
    menu
  ) : (
    <Field label={label} required={field.required}>
      {menu}
    </Field>
  );
}
