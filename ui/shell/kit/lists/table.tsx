import type { ComponentProps, MouseEvent, ReactNode } from 'react';
import { useLanguage } from '../../contexts/language.tsx';
import { cx } from '../cx.ts';

/** What a column needs at least, in pixels. Texts share what the others leave, in this proportion. */
const WIDTHS = {
  text: 112,
  /** Of mail. It stays on one line, for it can be guessed from its beginning. */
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
  /** In pixels. A text with a width of its own neither grows nor shrinks. */
  width?: number;
  /** Of its cells: `lines` lets dates and figures wrap as names do. */
  className?: string;
}

type Column = Kind | ColumnShape;

interface RecordsProps<Name extends string, Row> {
  /** `{ name: 'name', phone: 'phone' }`: a long name then narrows nobody's seats, and no page moves the columns. */
  columns: { readonly [N in Name]?: Column };
  /** Nothing for the column of the row's actions, where it has no heading. */
  headOf: (column: NoInfer<Name>) => ReactNode;
  rows: readonly Row[];
  /** Whatever their order here, cells stand below their heading. */
  cellsOf: (row: Row) => { [N in NoInfer<Name>]: ReactNode };
  isSelected?: (row: Row) => boolean;
  /** Of a click beside the row's links, boxes and buttons. */
  onRowClick?: (row: Row) => void;
}

/** Where a table isn't a list of records, its `children` are all of it. */
type TableProps<Name extends string, Row> = ComponentProps<'table'> & {
  /** Without a card of its own: in a dialog, or in a `<Card flush>`. */
  bare?: boolean;
} & (RecordsProps<Name, Row> | { [P in keyof RecordsProps<Name, Row>]?: undefined });

/**
 * A card with a table in it, a row for each of its `rows`; `children` are its foot. A plain text or figure stands in a
 * `bdi`, which runs and is cut as its own language does, and an empty cell shows a dash. A last column that is a `menu`
 * stays in view when the table scrolls.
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
    const { kind, width, className }: ColumnShape = typeof column === 'string' ? { kind: column } : column;
    const grows = !width && ['text', 'address', 'name', 'person'].includes(kind);
    const classes = cx(CELLS[kind], className);
    return [{ name: name as Name, kind, width: width ?? WIDTHS[kind], grows, classes }];
  });
  const sum = (some: typeof shapes) => some.reduce((sum, { width }) => sum + width, 0);
  const growing = sum(shapes.filter(({ grows }) => grows));
  const shareOf = (width: number) =>
    `max(${width}px, calc((100cqi - ${sum(shapes) - growing}px) * ${width / growing}))`;
  const clickOn = (row: Row) => (event: MouseEvent) => {
    const isOnControl = (event.target as Element).closest('a, .tight:has(button, input)');
    if (!isOnControl && !isMarkingText()) onRowClick?.(row);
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
                  onMouseDown={onRowClick && beginAnew}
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

/** A phone that is about to be copied. A hand that moves a little as it presses marks a letter or two, and means the row. */
const isMarkingText = () => String(getSelection()).length > 3;

/** Neither what was marked before, and has been copied by now, nor the word of a double click takes the press away. */
function beginAnew(event: MouseEvent) {
  if (event.button === 0) getSelection()?.empty();
  if (event.detail > 1) event.preventDefault();
}

const isPlain = (cell: ReactNode) => typeof cell === 'number' || (typeof cell === 'string' && cell !== '');

/**
 * A phone, e-mail, code, time or range, which stays left to right and whole inside Arabic text. An address that is too
 * long for its line goes on before the "@".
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
