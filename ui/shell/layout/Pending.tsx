import { useLanguage } from '../contexts/language.tsx';
import { ErrorState, LoadingState } from '../kit/index.ts';

interface PendingProps {
  operation: { error?: string; loading: boolean; reload: () => void };
  /** In place of "Loading...". */
  label?: string;
}

/** Stands where a page will be once its first data is there: `if (!groups.data) return <Pending operation={groups} />`. */
export function Pending({ operation: { error, loading, reload }, label }: PendingProps) {
  const { t } = useLanguage();
  if (!error || loading) return <LoadingState label={label} />;
  return <ErrorState message={t('common.error_generic')} onRetry={reload} />; // what failed, the toast tells
}
