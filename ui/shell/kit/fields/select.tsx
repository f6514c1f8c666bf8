import { Check, ChevronDown, type LucideIcon } from 'lucide-react';
import { Select as Radix } from 'radix-ui';
import type { ReactNode } from 'react';
import { useLanguage } from '../../contexts/language.tsx';
import { cx } from '../cx.ts';
import { useField } from './field.tsx';

interface SelectOption {
  value: string;
  label: ReactNode;
  disabled?: boolean;
}

export interface SelectProps<Value extends string = string> {
  value: Value;
  onChange: (value: Value) => void;
  options: readonly SelectOption[];
  placeholder?: string;
  disabled?: boolean;
  className?: string;
  'aria-label'?: string;
}

/**
 * One of a few fixed choices; records take a `SearchSelect`. An option may have the empty value ("All");
 * without one, the empty value shows the placeholder.
 */
export function Select<Value extends string = string>({
  value,
  onChange,
  options,
  placeholder,
  disabled,
  className,
  icon: Icon,
  ...rest
}: SelectProps<Value> & { icon?: LucideIcon }) {
  const { dir } = useLanguage();
  const link = useField();
  const chosen = options.some(option => option.value === value);
  return (
    <Radix.Root
      dir={dir}
      value={chosen ? toItem(value) : ''}
      onValueChange={item => onChange(fromItem(item) as Value)}
      disabled={disabled}
    >
      <Radix.Trigger {...link} {...rest} className={cx('input select', className)}>
        {Icon && <Icon />}
        <Radix.Value placeholder={placeholder} />
        <ChevronDown />
      </Radix.Trigger>
      <Radix.Portal>
        <Radix.Content className="menu floating" position="popper" sideOffset={4} collisionPadding={8}>
          <Radix.Viewport>
            {options.map(option => (
              <Radix.Item
                key={option.value}
                value={toItem(option.value)}
                disabled={option.disabled}
                className="menu-item"
              >
                <Radix.ItemText>{option.label}</Radix.ItemText>
                <Radix.ItemIndicator className="end selected">
                  <Check />
                </Radix.ItemIndicator>
              </Radix.Item>
            ))}
          </Radix.Viewport>
        </Radix.Content>
      </Radix.Portal>
    </Radix.Root>
  );
}

// Radix keeps the empty text for "nothing chosen", so no item may carry it.
const toItem = (value: string) => `=${value}`;
const fromItem = (item: string) => item.slice(1);
