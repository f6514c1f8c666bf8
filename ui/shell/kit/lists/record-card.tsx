import type { LucideIcon } from 'lucide-react';
import { Fragment, type ReactNode } from 'react';

interface RecordCardProps {
  title: string;
  subtitle?: ReactNode;
  /** The `Menu` of what can be done with it. */
  menu?: ReactNode;
  /** `Fact`s, one a line. */
  children: ReactNode;
  /** Stands at the bottom, level with that of the cards beside it. */
  footer?: ReactNode;
  /** `Button`s that share the card's lower edge. */
  actions?: ReactNode;
}

/** One record of a list that people recognise by several facts. */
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
  /** Stands at the far end of the line. */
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

/** The facts of one record, each behind its name. */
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
