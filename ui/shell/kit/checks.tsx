import { Checkbox as RadixCheckbox, Switch as RadixSwitch } from 'radix-ui';
import type { ReactNode } from 'react';
import { useField } from './field.tsx';

interface SwitchProps {
  checked: boolean;
  onChange: (checked: boolean) => void;
  /** Stands beside the control and is pressed with it; leave it out inside a `Field` or a table. */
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
