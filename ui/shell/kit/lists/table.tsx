import type { ComponentProps, ReactNode } from 'react';
import { cx } from '../cx.ts';

interface TableProps extends ComponentProps<'table'> {
  /** Without a card of its own: in a dialog, or in a `<Card flush>`. */
  bare?: boolean;
}

/**
 * A card with a table in it. Rows are plain `tr` and `td`; an empty `td` shows a dash. Classes for cells:
 * `name` (what the row is about), `num` (figures), `end` (flush with the end), `tight` (buttons and boxes).
 * A last cell that is `tight` holds the row's actions, and stays in view when the table scrolls.
 */
export const Table = ({ bare, className, ...rest }: TableProps) => (
  <section className={cx('table-wrap', bare ? 'bare' : 'card')}>
    <table {...rest} className={cx('data-table', className)} />
  </section>
);

/** A phone, e-mail, code, time or range, which stays left to right and whole inside Arabic text. */
export const Ltr = ({ children }: { children: ReactNode }) =>
  children ? (
    <bdi dir="ltr" className="num">
      {children}
    </bdi>
  ) : null;
