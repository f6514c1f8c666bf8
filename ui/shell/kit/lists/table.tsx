import type { ComponentProps, ReactNode } from 'react';
import { useLanguage } from '../../contexts/language.tsx';
import { cx } from '../cx.ts';

/** What a column needs at least, in pixels. Text shares what the others leave. */
const WIDTHS = {
  text: 112,
  box: 44,
  menu: 64,
  number: 84,
  money: 120,
  date: 112,
  status: 128,
  phone: 140,
  time: 168,
};

/** What a column holds, or a width of its own for buttons. */
type ColumnKind = keyof typeof WIDTHS | number;

interface TableProps<Name extends string> extends ComponentProps<'table'> {
  /** Without a card of its own: in a dialog, or in a `<Card flush>`. */
  bare?: boolean;
  /** `{ name: 'text', phone: 'phone' }`: a long name then narrows nobody's seats, and no page moves the columns. */
  columns?: { readonly [N in Name]?: ColumnKind };
  /** Nothing for the column of the row's actions, where it has no heading. */
  headOf?: (column: Name) => ReactNode;
}

/**
 * A card with a table in it, its head drawn from its `columns`. Rows are plain `tr` and `td`; an empty `td` shows a
 * dash. Texts stand in a `bdi`, which is cut at the end of its own language. Classes for cells: `name` (what the row
 * is about), `num` (figures), `end` (figures that stand unit below unit), `lines` (texts take two lines), `tight`
 * (buttons and boxes). A last cell that is `tight` holds the row's actions, and stays in view when the table scrolls.
 */
export function Table<Name extends string>({
  bare,
  columns,
  headOf,
  className,
  children,
  ...rest
}: TableProps<Name>) {
  const { t } = useLanguage();
  const kinds = Object.entries<ColumnKind | undefined>(columns ?? {}).flatMap(([name, kind]) =>
    kind ? [{ name: name as Name, kind, width: typeof kind === 'number' ? kind : WIDTHS[kind] }] : [],
  );
  return (
    <section className={cx('table-wrap', bare ? 'bare' : 'card')}>
      <table
        {...rest}
        className={cx('data-table', columns && 'by-kind', className)}
        style={columns && { minWidth: kinds.reduce((sum, { width }) => sum + width, 0) }}
      >
        {headOf && (
          <thead>
            <tr>
              {kinds.map(({ name, kind, width }) => (
                <th
                  key={name}
                  className={kind === 'number' || kind === 'money' ? 'end' : undefined}
                  style={kind === 'text' ? undefined : { width }}
                >
                  {headOf(name) || <span className="sr-only">{t('common.actions')}</span>}
                </th>
              ))}
            </tr>
          </thead>
        )}
        {children}
      </table>
    </section>
  );
}

/** A phone, e-mail, code, time or range, which stays left to right and whole inside Arabic text. */
export const Ltr = ({ children }: { children: ReactNode }) =>
  children ? (
    <bdi dir="ltr" className="num">
      {children}
    </bdi>
  ) : null;
