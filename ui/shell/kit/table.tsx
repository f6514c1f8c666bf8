import type { ComponentProps, ReactNode } from 'react';
import { cx } from './cx.ts';

/**
 * A card with a table in it. Rows are plain `tr` and `td`; an empty `td` shows a dash. Classes for cells:
 * `name` (what the row is about), `num` (figures), `end` (flush with the end), `tight` (buttons and boxes).
 */
export const Table = ({ className, ...rest }: ComponentProps<'table'>) => (
  <section className="card table-wrap">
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
