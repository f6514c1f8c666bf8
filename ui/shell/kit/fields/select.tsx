import { Check, ChevronDown, type LucideIcon } from 'lucide-react';
import { Select as Radix } from 'radix-ui';
import { type ReactNode, type Ref, useState } from 'react';
import { useLanguage } from '../../contexts/language.tsx';
import { cx } from '../cx.ts';
import { useFocusBack } from '../layers/focus-back.ts';
import { moveAtOnce } from '../layers/move-at-once.ts';
import { useControl } from './controls.ts';
import { useField } from './field.tsx';

interface SelectOption {
  value: string;
  label: ReactNode;
  disabled?: boolean;
}

export interface SelectProps<Value extends string = string> {
  ref?: Ref<HTMLButtonElement>;
  value: Value;
  onChange: (value: Value) => void;
  options: readonly SelectOption[];
  placeholder?: string;
  disabled?: boolean;
  className?: string;
  'aria-label'?: string;
}

/**
 * For a few fixed options; use `SearchSelect` for records. The empty value shows the placeholder, unless an option has
 * it, such as "All".
 */
export function Select<Value extends string = string>({
  ref,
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
  const [open, setOpen] = useState(false);
  const trigger = useControl(ref);
  const focusBack = useFocusBack(trigger, open);
  const chosen = options.some(option => option.value === value);
  return (
    <Radix.Root
      dir={dir}
      value={chosen ? toItem(value) : ''}
      onValueChange={item => onChange(fromItem(item) as Value)}
      disabled={disabled}
      open={open}
      onOpenChange={setOpen}
    >
      <Radix.Trigger {...link} {...rest} ref={trigger} className={cx('input select', className)}>
        {Icon && <Icon />}
        <Radix.Value placeholder={placeholder} />
        <ChevronDown />
      </Radix.Trigger>
      <Radix.Portal>
        <Radix.Content
          {...focusBack}
          className="menu floating"
          position="popper"
          sideOffset={4}
          collisionPadding={8}
          onKeyDownCapture={moveAtOnce}
          // Enter would also press the trigger, which has the focus by then, and open the list again.
          onKeyDown={event => event.key === 'Enter' && event.preventDefault()}
        >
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

// Radix uses the empty text for "nothing chosen" and doesn't allow it as an item's value.
const toItem = (value: string) => `=${value}`;
const fromItem = (item: string) => item.slice(1);
