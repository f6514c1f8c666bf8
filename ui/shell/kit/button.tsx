import { LoaderCircle, type LucideIcon } from 'lucide-react';
import type { ComponentProps, MouseEvent } from 'react';
import { cx } from './cx.ts';

export interface ButtonProps extends ComponentProps<'button'> {
  variant?: 'primary' | 'outline' | 'soft' | 'ghost' | 'danger' | 'danger-quiet' | 'link';
  size?: 'sm' | 'lg';
  icon?: LucideIcon;
  /** Shows a spinner instead of the icon, and ignores clicks. */
  busy?: boolean;
}

export function Button({
  variant = 'outline',
  size,
  icon,
  busy,
  type = 'button',
  className,
  onClick,
  children,
  ...rest
}: ButtonProps) {
  const Icon = busy ? LoaderCircle : icon;
  return (
    <button
      {...rest}
      type={type}
      className={cx('btn', `btn-${variant}`, size && `btn-${size}`, className)}
      aria-busy={busy}
      aria-disabled={busy}
      onClick={busy ? ignoreClick : onClick}
    >
      {Icon && <Icon className={busy ? 'spin' : undefined} />}
      {children}
    </button>
  );
}

/** Also keeps Enter in a text field from submitting the form a second time. */
const ignoreClick = (event: MouseEvent) => event.preventDefault();

/** For what a double click would do twice: remove the next row too, add another one, or undo itself. */
export const once = (action: () => void) => (event: MouseEvent) => {
  if (event.detail < 2) action();
};

interface IconButtonProps extends Omit<ButtonProps, 'children'> {
  icon: LucideIcon;
  label: string;
}

export function IconButton({ label, variant = 'ghost', className, ...rest }: IconButtonProps) {
  return (
    <Button
      title={label}
      {...rest}
      variant={variant}
      className={cx('btn-icon', className)}
      aria-label={label}
    />
  );
}
