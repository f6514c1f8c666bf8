import type { ComponentProps, ReactNode } from 'react';
import { cx } from './cx.ts';

interface CardProps extends Omit<ComponentProps<'section'>, 'title'> {
  title?: ReactNode;
  description?: ReactNode;
  actions?: ReactNode;
}

export const Card = ({ title, description, actions, className, children, ...rest }: CardProps) => (
  <section {...rest} className={cx('card', className)}>
    {(title || actions) && (
      <header className="card-head">
        <div className="titles">
          <h2>{title}</h2>
          {description && <p>{description}</p>}
        </div>
        {actions}
      </header>
    )}
    <div className="card-body">{children}</div>
  </section>
);

/** One to three columns of cards, as many as the window has room for. */
export const CardGrid = ({ children }: { children: ReactNode }) => (
  <div className="grid-cards">{children}</div>
);
