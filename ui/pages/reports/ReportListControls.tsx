import { ArrowDownUp } from 'lucide-react';
import type { ReactNode } from 'react';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { Filters, SearchField, Select } from '../../shell/kit/index.ts';

interface ReportListControlsProps<Sort extends string> {
  search: { value: string; onChange: (text: string) => void };
  placeholder: string;
  sort: Sort;
  onSort: (sort: Sort) => void;
  sorts: Record<Sort, unknown>;
  labelOf: (sort: Sort) => string;
  shown: number;
  total: number;
  /** Filter pills. */
  children?: ReactNode;
}

export function ReportListControls<Sort extends string>(props: ReportListControlsProps<Sort>) {
  const { search, placeholder, sort, onSort, sorts, labelOf, shown, total, children } = props;
  const t = useVerticalT();
  const options = (Object.keys(sorts) as Sort[]).map(value => ({ value, label: labelOf(value) }));
  return (
    <Filters>
      <SearchField {...search} placeholder={placeholder} />
      <Select
        icon={ArrowDownUp}
        aria-label={t('common.sort')}
        value={sort}
        onChange={onSort}
        options={options}
      />
      <p className="muted ms-auto text-sm" role="status">
        {shown === total
          ? t('reports.controls.count_total', { count: total })
          : t('reports.controls.count_filtered', { shown, total })}
      </p>
      {children && <div className="flex basis-full flex-wrap gap-2">{children}</div>}
    </Filters>
  );
}
