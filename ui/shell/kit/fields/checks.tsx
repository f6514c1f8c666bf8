import { Checkbox as RadixCheckbox, Switch as RadixSwitch } from 'radix-ui';
import { type ReactNode, useId } from 'react';
import { useField } from './field.tsx';

interface SwitchProps {
  checked: boolean;
  onChange: (checked: boolean) => void;
  /** Beside the control. Leave it out inside a `Field` or a table. */
  label?: ReactNode;
  hint?: ReactNode;
  disabled?: boolean;
  'aria-label'?: string;
}

interface CheckboxProps extends Omit<SwitchProps, 'checked'> {
  checked: boolean | 'indeterminate';
}

export function Checkbox({ onChange, label, hint, ...rest }: CheckboxProps) {
  const link = useField();
  const box = (
    <RadixCheckbox.Root
      {...link}
      {...rest}
      className="check"
      onCheckedChange={checked => onChange(checked === true)}
    />
  );
  return withLabel(box, label, hint);
}

export function Switch({ onChange, label, hint, ...rest }: SwitchProps) {
  const link = useField();
  const toggle = <RadixSwitch.Root {...link} {...rest} className="switch" onCheckedChange={onChange} />;
  return withLabel(toggle, label, hint);
}

const withLabel = (control: ReactNode, label: ReactNode, hint: ReactNode) =>
  label ? (
    // biome-ignore lint/a11y/noLabelWithoutControl: the control is inside
    <label className="check-row">
      {control}
      <span>
        {label}
        {hint && <span className="hint">{hint}</span>}
      </span>
    </label>
  ) : (
    control
  );

interface SwitchRowProps extends Omit<SwitchProps, 'aria-label'> {
  label: ReactNode;
}

/** A setting with its name and hint, and the switch at the end of the line. */
export function SwitchRow({ label, hint, onChange, ...rest }: SwitchRowProps) {
  const id = useId();
  return (
    <div className="switch-row">
      <div>
        <label htmlFor={id}>{label}</label>
        {hint && (
          <p className="hint" id={`${id}-hint`}>
            {hint}
          </p>
        )}
      </div>
      <RadixSwitch.Root
        {...rest}
        id={id}
        aria-describedby={hint ? `${id}-hint` : undefined}
        className="switch"
        onCheckedChange={onChange}
      />
    </div>
  );
}

interface RadioProps extends Omit<SwitchProps, 'onChange'> {
  /** The same for all options of one choice. */
  name: string;
  onChoose: () => void;
}

export function Radio({ onChoose, label, hint, ...rest }: RadioProps) {
  return withLabel(<input {...rest} type="radio" className="check radio" onChange={onChoose} />, label, hint);
}
