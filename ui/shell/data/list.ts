import { useMemo, useState } from 'react';
import { useLocation } from 'react-router-dom';
import { searcher } from '../../../common/search.ts';
import { usePagination } from '../kit/lists/pager.tsx';

type Text = string | null | undefined;
type Order<T> = (a: T, b: T) => number;

interface ListOptions<T> {
  /** What the search looks in: one text of a row, or several. */
  searchIn?: (row: T) => Text | Text[];
  /** What pills and selects let through. */
  filter?: (row: T) => boolean;
  /** Keep it outside the component, and a long list is sorted only when its rows or the order change. */
  sort?: Order<T>;
  pageSize?: number;
  /** The search that it begins with. */
  sought?: string;
}

/** What the header's search has found in the page's list: `useList(groups, { sought: useSought(), … })`. */
export const useSought = (): string | undefined => useLocation().state?.sought;

export type List<T> = ReturnType<typeof useList<T>>;

/**
 * A list that is loaded whole, as a page shows it: `found` are the rows that search and filter leave, in their
 * order, and `paged` those of them that are on the screen.
 *
 *     const list = useList(groups.data, { searchIn: group => group.name, pageSize: 9 });
 *     <SearchField {...list.search} placeholder={t('groups.search_placeholder')} />
 *     {list.paged.map(group => …)}
 *     <Pagination {...list.pager} />
 */
export function useList<T>(
  rows: readonly T[] = [],
  { searchIn, filter, sort, pageSize, sought = '' }: ListOptions<T> = {},
) {
  const [value, onChange] = useState(sought);
  const holds = useMemo(() => (value.trim() ? searcher(value) : undefined), [value]);
  const matches = (row: T) => !holds || holds(...[searchIn?.(row)].flat());

  const sorted = useMemo(() => (sort ? rows.toSorted(sort) : rows), [rows, sort]);
  const found = sorted.filter(row => (!filter || filter(row)) && matches(row));
  const { page, setPage, paged, total, pageSize: size } = usePagination(found, pageSize);
  return {
    found,
    paged,
    /** Search or filter hide some of its rows. */
    isNarrowed: found.length < rows.length,
    search: { value, onChange },
    pager: { currentPage: page, totalItems: total, pageSize: size, onPageChange: setPage },
  };
}

const collator = new Intl.Collator(undefined, { numeric: true });

/** The order of one value of the rows, texts as a person sorts them. Rows without the value come last. */
export function orderBy<T>(
  keyOf: (row: T) => Text | number | Date,
  direction: 'asc' | 'desc' = 'asc',
): Order<T> {
  const sign = direction === 'asc' ? 1 : -1;
  return (first, second) => {
    const [a, b] = [keyOf(first), keyOf(second)];
    if (a == null || b == null) return Number(a == null) - Number(b == null);
    return sign * (typeof a === 'string' ? collator.compare(a, String(b)) : Number(a) - Number(b));
  };
}
