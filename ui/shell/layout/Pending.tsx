import { useLanguage } from '../contexts/language.tsx';
import { ErrorState, LoadingState } from '../kit/index.ts';

interface PendingProps {
  operation: { error?: string; loading: boolean; reload: () => void };
}

/** Stands where a page will be once its first data is there: `if (!groups.data) return <Pending operation={groups} />`. */
export function Pending({ operation: { error, loading, reload } }: PendingProps) {
  const { t } = useLanguage();
  if (!error || loading) return <LoadingState />;
  return <ErrorState message={t('common.error_generic')} onRetry={reload} />; // what failed, the toast tells
}
