import type { ComponentProps } from 'react';
import { useLanguage } from '../contexts/language.tsx';
import { EmptyState } from '../kit/index.ts';

interface EmptyListProps extends ComponentProps<typeof EmptyState> {
  /** What `useList` answers. */
  list: { isNarrowed: boolean };
}

/** Says how a list begins only where it has no rows: whoever has searched for one would think that it is gone. */
export function EmptyList({ list, ...beginning }: EmptyListProps) {
  const { t } = useLanguage();
  return list.isNarrowed ? (
    <EmptyState icon={beginning.icon} title={t('common.no_results')} />
  ) : (
    <EmptyState {...beginning} />
  );
}
