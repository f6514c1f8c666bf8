import { type LucideIcon, Search } from 'lucide-react';
import type { ComponentProps, ReactNode, Ref } from 'react';
import { cx } from '../cx.ts';
import { useField } from './field.tsx';
import { useMaxLength } from './typed-text.tsx';

/** In all controls of the kit, `onChange` gets the new value, not an event. */
interface TextValue {
  value: string;
  onChange: (value: string) => void;
}

export interface InputProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange' | 'size'>, TextValue {
  size?: 'sm' | 'lg';
  icon?: LucideIcon;
  /** At the end of the field: a currency, a unit, a button. */
  affix?: ReactNode;
  /** For codes and references: fixed-width letters, left to right. */
  code?: boolean;
}

const LEFT_TO_RIGHT = ['email', 'number', 'password', 'tel', 'time', 'url'];

export function Input({
  ref,
  onChange,
  size,
  icon: Icon,
  affix,
  code,
  className,
  maxLength,
  ...rest
}: InputProps) {
  const link = useField();
  const { input, note } = useMaxLength(ref, rest.value, maxLength);
  return (
    <>
      <div className={cx('input', size && `input-${size}`, className)}>
        {Icon && <Icon />}
        <input
          {...link}
          dir={code || LEFT_TO_RIGHT.includes(rest.type ?? '') ? 'ltr' : undefined}
          className={code ? 'code' : 'num'}
          data-autofocus={rest.autoFocus || undefined}
          {...rest}
          {...input}
          onChange={event => onChange(event.target.value)}
        />
        {typeof affix === 'string' ? <span className="affix">{affix}</span> : affix}
      </div>
      {note}
    </>
  );
}

interface TextareaProps extends Omit<ComponentProps<'textarea'>, 'value' | 'onChange'>, TextValue {}

export function Textarea({ ref, onChange, className, maxLength, ...rest }: TextareaProps) {
  const link = useField();
  const { input, note } = useMaxLength(ref, rest.value, maxLength);
  return (
    <>
      <textarea
        {...link}
        {...rest}
        {...input}
        className={cx('input', className)}
        onChange={event => onChange(event.target.value)}
      />
      {note}
    </>
  );
}

interface SearchFieldProps extends TextValue {
  ref?: Ref<HTMLInputElement>;
  placeholder: string;
}

export function SearchField({ ref, value, onChange, placeholder }: SearchFieldProps) {
  return (
    <div className="input search">
      <Search />
      <input
        ref={ref}
        type="search"
        value={value}
        onChange={event => onChange(event.target.value)}
        placeholder={placeholder}
        aria-label={placeholder}
      />
    </div>
  );
}
