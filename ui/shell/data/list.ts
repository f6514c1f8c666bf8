import { useMemo, useRef, useState } from 'react';
import { useLocation } from 'react-router-dom';
import { today } from '../../../common/day.ts';
import { searcher } from '../../../common/search.ts';
import { usePagination } from '../kit/lists/pager.tsx';

type Text = string | null | undefined;
type Order<T> = (a: T, b: T) => number;

interface ListOptions<T> {
  /** The texts of a row that are searched. A text can join fields, a line each. */
  searchIn?: (row: T, search: string) => Text | Text[];
  /** Finds no rows that have the words apart: for lists whose finds are deleted together. */
  together?: boolean;
  filter?: (row: T) => boolean;
  /** Define it outside the component, since the list is sorted again for every new function. */
  sort?: Order<T>;
  pageSize?: number;
  /** The initial search. */
  sought?: string;
  /**
   * Rows keep their places until this value or the search changes, the page is opened again, or the rows are loaded on
   * another day: for lists whose buttons change rows at once.
   */
  inPlace?: string | number;
}

/** The name that was chosen in the header's search: `useList(groups, { sought: useSought(), … })`. */
export const useSought = (): string | undefined => useLocation().state?.sought;

export type List<T> = ReturnType<typeof useList<T>>;

/**
 * Searches, sorts and pages a list that was loaded whole: `found` are all matching rows, `paged` those on this page.
 *
 *     const list = useList(groups.data, { searchIn: group => group.name, pageSize: 9 });
 *     <SearchField {...list.search} placeholder={t('groups.search_placeholder')} />
 *     {list.paged.map(group => …)}
 *     <Pagination {...list.pager} />
 */
export function useList<T>(
  rows: readonly T[] = [],
  { searchIn, together, filter, sort, pageSize, sought = '', inPlace }: ListOptions<T> = {},
) {
  const [value, onChange] = useState(sought);
  const fitOf = useMemo(() => (value.trim() ? searcher(value) : undefined), [value]);

  const sorted = useMemo(() => (sort ? rows.toSorted(sort) : rows), [rows, sort]);
  const byFit = Map.groupBy(filter ? sorted.filter(filter) : sorted, row =>
    fitOf ? fitOf(...[searchIn?.(row, value)].flat()) : 2,
  );
  const fitting = [byFit.get(2), !together && byFit.get(1)].flatMap(fits => fits || []);
  const visit = useVisit();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the day on which the rows were loaded
  const day = useMemo(today, [rows]);
  const view = inPlace === undefined ? undefined : `${inPlace} ${value} ${visit} ${day}`;
  const { rows: found, isGone } = useInPlace(fitting, view, rows);
  const { page, setPage, paged, total, pageSize: size } = usePagination(found, pageSize);
  return {
    found,
    paged,
    isGone,
    /** How many rows fit now. `found` also has those that only keep their places. */
    count: fitting.length,
    /** How well the best row fits the search, as `searcher` counts it. */
    fit: Math.max(0, ...byFit.keys()),
    /** Search or filter hide some of its rows. */
    isNarrowed: found.length < rows.length,
    search: { value, onChange },
    pager: { currentPage: page, totalItems: total, pageSize: size, onPageChange: setPage },
  };
}

/** Changes when the user opens the same page again, from the sidebar or a notification. */
export function useVisit() {
  const { pathname, key } = useLocation();
  const [page] = useState(pathname);
  const visit = useRef(key);
  if (pathname === page) visit.current = key; // not for the next page, while this one fades out
  return visit.current;
}

const idOf = (row: unknown) => (row as { id: string }).id;

/**
 * Rows keep their places until `view` changes, so that none moves as it is clicked. Rows that no longer fit the filter
 * stay. Those that aren't in `all` any more stay as they were, and `isGone` is true for them. New rows are added below.
 */
function useInPlace<T>(fitting: T[], view: string | undefined, all: readonly T[]) {
  const last = useRef({ view, rows: fitting });
  if (view === undefined) return { rows: fitting, isGone: () => false };

  const latest = new Map(all.map(row => [idOf(row), row]));
  const kept = last.current.view === view ? last.current.rows : [];
  const places = new Set(kept.map(idOf));
  const rows = [
    ...kept.map(row => latest.get(idOf(row)) ?? row),
    ...fitting.filter(row => !places.has(idOf(row))),
  ];
  last.current = { view, rows };
  return { rows, isGone: (row: T) => !latest.has(idOf(row)) };
}

/** In a search, أحمد and احمد are one name, and فاطمة and فاطمه another. By default, each would have its own place. */
const collator = new Intl.Collator('ar', { numeric: true, usage: 'search' });

/** Sorts by one value of the rows, "Group 2" before "Group 10". Rows without the value come last. */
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
