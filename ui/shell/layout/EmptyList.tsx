import type { ComponentProps } from 'react';
import { useLanguage } from '../contexts/language.tsx';
import { LookAgain } from '../data/outdated.ts';
import { EmptyState } from '../kit/index.ts';

interface EmptyListProps extends ComponentProps<typeof EmptyState> {
  /** The result of `useList`. */
  list: { isNarrowed: boolean };
}

/** For lists whose text says that there is nothing yet, which isn't so if a search or filter hides rows. */
export function EmptyList({ list, ...beginning }: EmptyListProps) {
  const { t } = useLanguage();
  return list.isNarrowed ? (
    <>
      <LookAgain />
      <EmptyState icon={beginning.icon} title={t('common.no_results')} />
    </>
  ) : (
    <EmptyState {...beginning} />
  );
}
