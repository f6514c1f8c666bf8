import { ChevronDown, Eye, type LucideIcon, Shield } from 'lucide-react';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { ACTIONS } from '../../shell/display/rights.ts';
import { Checkbox, cx, IconTile, Ltr, StatusBadge, Table, type Tone } from '../../shell/kit/index.ts';
import { PAGES } from '../../shell/layout/navigation.ts';
import type { MatrixRow } from './matrix.ts';

const LOOKS: Record<string, { icon: LucideIcon; accent: Tone }> = {
  core: PAGES.dashboard,
  academic: PAGES.students,
  bookings: PAGES.bookings,
  attendance: PAGES.attendance,
  exams: PAGES.exams,
  memberships: PAGES.memberships,
  inventory: PAGES.inventory,
  forms: PAGES.forms,
  users: PAGES.users,
  system: PAGES.settings,
};

interface Ticking {
  ticked: ReadonlySet<string>;
  /** Keys whose removal hides no page. */
  hidingNothing: ReadonlySet<string>;
  disabled: boolean;
  onToggle: (keys: string[]) => void;
}

interface CategoryCardProps extends Ticking {
  category: string;
  label: string;
  rows: MatrixRow[];
  open: boolean;
  onFold: () => void;
}

export function CategoryCard({ category, label, rows, open, onFold, ...ticking }: CategoryCardProps) {
  const { t } = useLanguage();
  const keys = rows.flatMap(row => Object.values(row.cells));
  const count = keys.filter(key => ticking.ticked.has(key)).length;
  const { icon = Shield, accent } = LOOKS[category] ?? {};

  return (
    <section className="card overflow-hidden" aria-label={label}>
      <header className="flex items-center gap-4 pe-4">
        <button
          type="button"
          className="flex flex-1 items-center gap-3 rounded-xl px-4 py-3 -outline-offset-2"
          aria-expanded={open}
          onClick={onFold}
        >
          <ChevronDown className={cx('faint transition-transform', !open && '-rotate-90 rtl:rotate-90')} />
          <IconTile icon={icon} tone={accent} />
          <span className="font-semibold text-lg">{label}</span>
          <StatusBadge>
            <Ltr>{`${count}/${keys.length}`}</Ltr>
          </StatusBadge>
        </button>
        <Checkbox
          label={t('permissions.select_all')}
          checked={count === keys.length || (count > 0 && 'indeterminate')}
          disabled={ticking.disabled}
          onChange={() => ticking.onToggle(keys)}
        />
      </header>
      {open && (
        <div className="card-flush rounded-none border-line border-t">
          {/* Fixed widths, so that the actions line up across categories. */}
          <Table bare className="min-w-4xl table-fixed">
            <thead>
              <tr>
                <th className="w-44">{t('permissions.table.page')}</th>
                {ACTIONS.map(action => (
                  <th key={action} className="px-0 text-center">
                    {t(`permissions.table.${action}`)}
                  </th>
                ))}
              </tr>
            </thead>
            <tbody>
              {rows.map(row => (
                <PageRow key={row.page} row={row} {...ticking} />
              ))}
            </tbody>
          </Table>
        </div>
      )}
    </section>
  );
}

function PageRow({ row, ticked, hidingNothing, disabled, onToggle }: Ticking & { row: MatrixRow }) {
  const { t } = useLanguage();
  return (
    <tr>
      <td className="name lines">{row.label}</td>
      {ACTIONS.map(action => {
        const key = row.cells[action];
        return (
          <td key={action} className="px-0 text-center">
            {key && (
              <div className="relative mx-auto w-fit">
                <Checkbox
                  aria-label={`${row.label}: ${t(`permissions.table.${action}`)}`}
                  checked={ticked.has(key)}
                  disabled={disabled}
                  onChange={() => onToggle([key])}
                />
                {hidingNothing.has(key) && (
                  <span
                    role="img"
                    aria-label={t('permissions.hides_nothing')}
                    title={t('permissions.hides_nothing')}
                    className="absolute inset-y-0 start-full ms-1 flex items-center text-ink-3"
                  >
                    <Eye className="size-3" />
                  </span>
                )}
              </div>
            )}
          </td>
        );
      })}
    </tr>
  );
}
