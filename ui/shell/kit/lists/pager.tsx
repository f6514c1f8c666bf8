/*
 * Cuts a fully loaded list into pages and draws the bar that steps through them. `usePagination`
 * keeps the page number and hands back the slice to show. `Pagination` keeps no state: it asks for
 * another page through `onPageChange`, and moves only once the caller passes the new number back
 * as `currentPage`. Both count pages from 0, and only the texts on screen add 1.
 */
import { ChevronLeft, ChevronRight } from 'lucide-react';
import { useMemo, useState } from 'react';
import { useLanguage } from '../../contexts/language.tsx';
import { Button } from '../button.tsx';
import { cx } from '../cx.ts';
import { Ltr } from './table.tsx';

/** Pages a list that is loaded whole; `page` counts from 0. */
export function usePagination<T>(items: readonly T[], pageSize = 10) {
  const [page, setPage] = useState(0);
  const total = items.length;
  // If a filter makes the list too short for this page, the first one is shown, not the last.
  if (page > 0 && page * pageSize >= total) setPage(0);
  // With 23 items and a page size of 10, page 2 is slice(20, 30), which stops at the end of the
  // list and gives 3 items. The memo holds only while `items` is the same array, so a caller that
  // filters anew on each render gets a new slice each time.
  const paged = useMemo(() => items.slice(page * pageSize, (page + 1) * pageSize), [items, page, pageSize]);
  return { page, setPage, paged, total, pageSize };
}

interface PaginationProps {
  currentPage: number;
  totalItems: number;
  pageSize: number;
  onPageChange: (page: number) => void;
  itemLabel?: string;
  /** While another page is loaded. */
  disabled?: boolean;
  /** More rows are being loaded, and their number isn't known yet. */
  isPart?: boolean;
  className?: string;
}

export function Pagination({
  currentPage,
  totalItems,
  pageSize,
  onPageChange,
  itemLabel,
  disabled,
  isPart,
  className,
}: PaginationProps) {
  const { t, dir } = useLanguage();
  // A single page needs no bar. While more rows are being loaded, a full first page may have a
  // successor, so 10 items at a page size of 10 show the bar with `isPart` and hide it without.
  if (isPart ? totalItems < pageSize : totalItems <= pageSize) return null;

  const pages = Math.ceil(totalItems / pageSize);
  const first = currentPage * pageSize + 1;
  // The last page may be short: page 2 of 23 items reads 21–23, not 21–30.
  const last = Math.min((currentPage + 1) * pageSize, totalItems);
  return (
    <div className={cx('pager', className)} dir={dir}>
      <p>
        {t('common.showing')}{' '}
        <b>
          <Ltr>{`${first}–${last}`}</Ltr>
        </b>{' '}
        {!isPart && (
          <>
            {t('common.of')} <b>{totalItems}</b> {itemLabel ?? t('common.results')}
          </>
        )}
      </p>
      <nav>
        <Button
          size="sm"
          icon={ChevronLeft}
          disabled={disabled || currentPage <= 0}
          onClick={() => onPageChange(Math.max(0, currentPage - 1))}
        >
          {t('common.previous')}
        </Button>
        <span>
          {t('common.page')}{' '}
          <b>
            <Ltr>{isPart ? currentPage + 1 : `${currentPage + 1} / ${pages}`}</Ltr>
          </b>
        </span>
        <Button
          size="sm"
          disabled={disabled || isPart || currentPage + 1 >= pages}
          onClick={() => onPageChange(Math.min(pages - 1, currentPage + 1))}
        >
          {t('common.next')}
          <ChevronRight />
        </Button>
      </nav>
    </div>
  );
}
