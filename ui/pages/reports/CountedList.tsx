import { type ReactNode, useState } from 'react';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { useList } from '../../shell/data/list.ts';
import { CardGrid } from '../../shell/kit/index.ts';
import { NoResults } from './EmptyCard.tsx';
import { ReportListControls } from './ReportListControls.tsx';
import { COUNT_SORTS, type RowWithCounts } from './sorts.ts';

/** Apart from `CountedList`, which isn't shown for a semester without rows: search and order outlast it. */
export function useCountedList<Row extends RowWithCounts>(
  rows: Row[],
  searchIn: (row: Row) => string | (string | null)[],
) {
  const [sort, setSort] = useState<keyof typeof COUNT_SORTS>('students_desc');
  return { ...useList(rows, { searchIn, sort: COUNT_SORTS[sort] }), total: rows.length, sort, setSort };
}

interface CountedListProps<Row extends RowWithCounts> {
  kind: 'subjects' | 'teachers';
  list: ReturnType<typeof useCountedList<Row>>;
  cardOf: (row: Row) => ReactNode;
}

/** The cards of subjects or teachers, with the search and the order above them. */
export function CountedList<Row extends RowWithCounts>({ kind, list, cardOf }: CountedListProps<Row>) {
  const t = useVerticalT();
  const { found, search, total, sort, setSort } = list;
  return (
    <>
      <ReportListControls
        search={search}
        placeholder={t(`reports.${kind}_controls.search_placeholder`)}
        sort={sort}
        onSort={setSort}
        sorts={COUNT_SORTS}
        labelOf={name => t(`reports.${kind}_controls.sort_${name}`)}
        shown={found.length}
        total={total}
      />
      {found.length === 0 && <NoResults />}
      <CardGrid>{found.map(cardOf)}</CardGrid>
    </>
  );
}
