import type { RefCallback } from 'react';
import { useLanguage } from '../../shell/contexts/language.tsx';
import {
  Checkbox,
  cx,
  Field,
  Input,
  PhoneInput,
  SearchSelect,
  Select,
  Textarea,
} from '../../shell/kit/index.ts';
import { type Answers, type FormField, type FormFieldOption, labelOf, toggled } from './form-config.ts';
import { useFormTexts } from './texts.ts';

interface BookingFieldProps {
  ref?: RefCallback<HTMLElement>;
  field: FormField;
  options: FormFieldOption[];
  answer: Answers[string];
  onAnswer: (answer: string | string[]) => void;
  hideLabel?: boolean;
  invalid?: boolean;
}

export function BookingField(props: BookingFieldProps) {
  const { field, options, answer, onAnswer, hideLabel } = props;
  const label = labelOf(field, useLanguage().language);

  if (field.type !== 'multiSelect') {
    const control = <TextControl {...props} label={label} />;
    return hideLabel ? (
      control
    ) : (
      <Field label={label} required={field.required}>
        {control}
      </Field>
    );
  }
  const chosen = Array.isArray(answer) ? answer : [];
  return (
    <fieldset className="flex min-w-0 flex-col gap-2">
      <legend className={cx('label mb-2', field.required && 'required')}>{label}</legend>
      {options.map(option => (
        <Checkbox
          key={option.value}
          label={option.label}
          checked={chosen.includes(option.value)}
          onChange={() => onAnswer(toggled(chosen, option.value))}
        />
      ))}
    </fieldset>
  );
}

function TextControl({
  ref,
  field: { type, source = 'custom' },
  options,
  answer,
  onAnswer,
  label,
  invalid,
}: BookingFieldProps & { label: string }) {
  const nothing = useFormTexts()('selectPlaceholder');
  const bound = {
    ref,
    value: typeof answer === 'string' ? answer : '',
    onChange: onAnswer,
    'aria-label': label,
    'aria-invalid': invalid || undefined,
  };
  if (type === 'select') {
    const Choice = source === 'custom' ? Select : SearchSelect;
    return <Choice {...bound} options={[{ value: '', label: nothing }, ...options]} />;
  }
  if (type === 'textarea') return <Textarea {...bound} rows={3} placeholder={label} />;
  if (type === 'phone')
    return <PhoneInput {...bound} placeholder={label} className="placeholder:font-sans" />;
  return <Input {...bound} type={type} placeholder={label} />;
}
