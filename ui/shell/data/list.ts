import { useMemo, useState } from 'react';
import { usePagination } from '../kit/pager.tsx';

/**
 * A list that is loaded whole, as a page shows it: searched by one text, some rows at a time.
 *
 *     const list = useList(groups, group => group.name, 9);
 *     <SearchField {...list.search} placeholder={t('groups.search_placeholder')} />
 *     {list.paged.map(group => …)}
 *     <Pagination {...list.pager} />
 */
export function useList<T>(items: readonly T[] = [], textOf: (item: T) => string, pageSize?: number) {
  const [value, onChange] = useState('');
  const query = value.trim().toLowerCase();
  // biome-ignore lint/correctness/useExhaustiveDependencies: `textOf` is written where the list is used
  const found = useMemo(
    () => (query ? items.filter(item => textOf(item).toLowerCase().includes(query)) : items),
    [items, query],
  );
  const { page, setPage, paged, total, pageSize: size } = usePagination(found, pageSize);
  return {
    paged,
    search: { value, onChange },
    pager: { currentPage: page, totalItems: total, pageSize: size, onPageChange: setPage },
  };
}
