import type { LucideIcon } from 'lucide-react';
import type { ComponentProps, ReactNode } from 'react';
import { cx } from '../cx.ts';
import { IconTile, type Tone } from './icon-tile.tsx';

interface CardProps extends Omit<ComponentProps<'section'>, 'title'> {
  title?: ReactNode;
  description?: ReactNode;
  icon?: LucideIcon;
  tone?: Tone;
  actions?: ReactNode;
  /** Without padding, for a `<Table bare>`. */
  flush?: boolean;
}

export const Card = ({
  title,
  description,
  icon,
  tone,
  actions,
  flush,
  className,
  children,
  ...rest
}: CardProps) => (
  <section {...rest} className={cx('card', className)}>
    {(title || actions) && (
      <header className="card-head">
        {icon && <IconTile icon={icon} tone={tone} />}
        <div className="titles">
          <h2>{title}</h2>
          {description && <p>{description}</p>}
        </div>
        {actions}
      </header>
    )}
    <div className={flush ? 'card-flush' : 'card-body'}>{children}</div>
  </section>
);

/** One to three columns of cards, as many as the window has room for. */
export const CardGrid = ({ children }: { children: ReactNode }) => (
  <div className="grid-cards">{children}</div>
);
