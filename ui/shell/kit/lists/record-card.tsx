import type { LucideIcon } from 'lucide-react';
import { Fragment, type ReactNode } from 'react';

interface RecordCardProps {
  title: string;
  subtitle?: ReactNode;
  /** A `Menu` of actions. */
  menu?: ReactNode;
  /** `Fact`s, one a line. */
  children: ReactNode;
  /** At the bottom of the card, even if the cards beside it are higher. */
  footer?: ReactNode;
  /** `Button`s that share the card's lower edge. */
  actions?: ReactNode;
}

export const RecordCard = ({ title, subtitle, menu, children, footer, actions }: RecordCardProps) => (
  <article className="card record">
    <header>
      <div>
        <h2 className="lines" dir="auto" title={title}>
          {title}
        </h2>
        {subtitle && (
          <p className="lines" dir="auto">
            {subtitle}
          </p>
        )}
      </div>
      {menu}
    </header>
    <ul>{children}</ul>
    {footer && <footer>{footer}</footer>}
    {actions && <div className="record-actions">{actions}</div>}
  </article>
);

interface FactProps {
  icon: LucideIcon;
  /** At the end of the line. */
  end?: ReactNode;
  children: ReactNode;
}

export const Fact = ({ icon: Icon, end, children }: FactProps) => (
  <li>
    <Icon />
    <span className="lines" dir="auto">
      {children}
    </span>
    {end && <span className="end">{end}</span>}
  </li>
);

export const Details = ({ facts }: { facts: [name: string, value: ReactNode][] }) => (
  <dl className="details">
    {facts.map(([name, value]) => (
      <Fragment key={name}>
        <dt>{name}</dt>
        <dd dir="auto">{value}</dd>
      </Fragment>
    ))}
  </dl>
);
