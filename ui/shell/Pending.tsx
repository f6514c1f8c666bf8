import { ErrorState, LoadingState } from './kit/index.ts';

interface PendingProps {
  operation: { error?: string; loading: boolean; reload: () => void };
}

/** Stands where a page will be once its first data is there: `if (!groups.data) return <Pending operation={groups} />`. */
export const Pending = ({ operation: { error, loading, reload } }: PendingProps) =>
  error && !loading ? <ErrorState message={error} onRetry={reload} /> : <LoadingState />;
