import type { ComponentProps } from 'react';
import { useLanguage } from '../contexts/language.tsx';
import { EmptyState } from '../kit/index.ts';

interface EmptyListProps extends ComponentProps<typeof EmptyState> {
  /** The result of `useList`. */
  list: { isNarrowed: boolean };
}

/** Says "no results" if the list has rows that a search or filter hides. */
export function EmptyList({ list, ...beginning }: EmptyListProps) {
  const { t } = useLanguage();
  return list.isNarrowed ? (
    <EmptyState icon={beginning.icon} title={t('common.no_results')} />
  ) : (
    <EmptyState {...beginning} />
  );
}
