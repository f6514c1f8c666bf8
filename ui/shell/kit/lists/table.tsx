import type { ComponentProps, MouseEvent, ReactNode } from 'react';
import { useLanguage } from '../../contexts/language.tsx';
import { cx } from '../cx.ts';

/** The least widths of columns, in pixels. Columns of text share the remaining room in this proportion. */
const WIDTHS = {
  text: 112,
  /** An e-mail address, which is truncated to one line. */
  address: 112,
  name: 192,
  person: 152,
  box: 44,
  menu: 64,
  number: 84,
  money: 120,
  date: 112,
  status: 128,
  phone: 140,
  time: 168,
};

type Kind = keyof typeof WIDTHS;

/** The classes of a column's cells. */
const CELLS: { [K in Kind]?: string } = {
  text: 'lines',
  name: 'name lines',
  person: 'lines',
  box: 'tight',
  menu: 'tight end',
  number: 'num end',
  money: 'num end',
  date: 'num',
  phone: 'num',
  time: 'num',
};

interface ColumnShape {
  kind: Kind;
  /** In pixels. A column of text doesn't grow if it has one, unless it `grows`. */
  width?: number;
  grows?: boolean;
  /** For the cells: `lines` lets dates and numbers wrap. */
  className?: string;
}

type Column = Kind | ColumnShape;

interface RecordsProps<Name extends string, Row> {
  /** `{ name: 'name', phone: 'phone' }`. Widths don't depend on the texts, so that columns don't move between pages. */
  columns: { readonly [N in Name]?: Column };
  /** May return nothing for the column of actions. */
  headOf: (column: NoInfer<Name>) => ReactNode;
  rows: readonly Row[];
  cellsOf: (row: Row) => { [N in NoInfer<Name>]: ReactNode };
  isSelected?: (row: Row) => boolean;
  /** Not called for clicks on the row's links, checkboxes and buttons. */
  onRowClick?: (row: Row) => void;
}

/** A table without `columns` has only `children`. */
type TableProps<Name extends string, Row> = ComponentProps<'table'> & {
  /** Without a card of its own: in a dialog, or in a `<Card flush>`. */
  bare?: boolean;
} & (RecordsProps<Name, Row> | { [P in keyof RecordsProps<Name, Row>]?: undefined });

/**
 * `children` are the table's foot. Texts and numbers are put into a `bdi`, so that each has the direction of its own
 * language. Empty cells show a dash. A last column of kind `menu` stays in view when the table scrolls.
 */
export function Table<Name extends string, Row extends { id: string }>({
  bare,
  columns,
  headOf,
  rows,
  cellsOf,
  isSelected,
  onRowClick,
  className,
  children,
  ...rest
}: TableProps<Name, Row>) {
  const { t } = useLanguage();
  const shapes = Object.entries<Column | undefined>(columns ?? {}).flatMap(([name, column]) => {
    if (!column) return [];
    const shape: ColumnShape = typeof column === 'string' ? { kind: column } : column;
    const { kind, width, className } = shape;
    const grows = shape.grows ?? (!width && ['text', 'address', 'name', 'person'].includes(kind));
    const classes = cx(CELLS[kind], className);
    return [{ name: name as Name, kind, width: width ?? WIDTHS[kind], grows, classes }];
  });
  const sum = (some: typeof shapes) => some.reduce((sum, { width }) => sum + width, 0);
  const growing = sum(shapes.filter(({ grows }) => grows));
  const shareOf = (width: number) =>
    `max(${width}px, calc((100cqi - ${sum(shapes) - growing}px) * ${width / growing}))`;
  const clickOn = (row: Row) => (event: MouseEvent) => {
    const isOnControl = (event.target as Element).closest('a, .tight:has(button, input)');
    if (!isOnControl && !isSelectingText()) onRowClick?.(row);
  };
  return (
    <section className={cx('table-wrap', bare ? 'bare' : 'card')}>
      <table
        {...rest}
        className={cx('data-table', columns && 'by-kind', className)}
        style={columns && { minWidth: sum(shapes) }}
      >
        {headOf && (
          <thead>
            <tr>
              {shapes.map(({ name, kind, width, grows }) => (
                <th
                  key={name}
                  className={kind === 'number' || kind === 'money' ? 'end' : undefined}
                  style={{ width: grows ? shareOf(width) : width }}
                >
                  {headOf(name) || <span className="sr-only">{t('common.actions')}</span>}
                </th>
              ))}
            </tr>
          </thead>
        )}
        {rows && (
          <tbody>
            {rows.map(row => {
              const cells = cellsOf(row);
              return (
                <tr
                  key={row.id}
                  className={onRowClick && 'cursor-pointer'}
                  aria-selected={isSelected?.(row)}
                  onMouseDown={onRowClick && clearSelection}
                  onClick={onRowClick && clickOn(row)}
                >
                  {shapes.map(({ name, classes }) => (
                    <td key={name} className={classes}>
                      {isPlain(cells[name]) ? <bdi>{cells[name]}</bdi> : cells[name]}
                    </td>
                  ))}
                </tr>
              );
            })}
          </tbody>
        )}
        {children}
      </table>
    </section>
  );
}

/** For example to copy it. Up to three letters can be selected by accident, if the mouse moves during a click. */
const isSelectingText = () => String(getSelection()).length > 3;

/** Clears an old selection, and keeps a double click from selecting a word: `clickOn` would ignore the click. */
function clearSelection(event: MouseEvent) {
  if (event.button === 0) getSelection()?.empty();
  if (event.detail > 1) event.preventDefault();
}

const isPlain = (cell: ReactNode) => typeof cell === 'number' || (typeof cell === 'string' && cell !== '');

/**
 * Keeps a phone, e-mail, code, time or range left to right and on one line in Arabic text. Only a long e-mail address
 * may break, before the "@".
 */
export const Ltr = ({ children }: { children: ReactNode }) =>
  children ? (
    <bdi dir="ltr" className="num">
      {typeof children === 'string' && children.includes('@') ? <Address>{children}</Address> : children}
    </bdi>
  ) : null;

function Address({ children: address }: { children: string }) {
  const at = address.lastIndexOf('@');
  return (
    <>
      {address.slice(0, at)}
      <wbr />
      {address.slice(at)}
    </>
  );
}
