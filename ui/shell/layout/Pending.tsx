import type { ReactNode } from 'react';
import { refreshShown } from '../data/outdated.ts';
import { ErrorState, LoadingState, PageActions } from '../kit/index.ts';

/** The part of a `useOperation` result that `Pending` needs. */
export interface Load {
  data?: unknown;
  error?: string;
  loading: boolean;
  reload: () => void;
}

interface PendingProps {
  operation: Load;
  /** Instead of "Loading...". */
  label?: string;
  /** Instead of the loading mark: a skeleton, or null for a page that is shown before its data. */
  placeholder?: ReactNode;
  /** Instead of the error's own text. */
  failure?: string;
  /** A back button for a page that couldn't be loaded. */
  back?: ReactNode;
}

/**
 * Shows a loading mark until there are data, and a failure with a retry button. Use it instead of a page,
 * `if (!groups.data) return <Pending operation={groups} />`, or above a list.
 */
export function Pending({ operation, label, placeholder, failure, back }: PendingProps) {
  const { data, error, loading, reload } = operation;
  function retry() {
    reload();
    refreshShown();
  }
  if (error && !loading)
    return (
      <>
        {back && <PageActions>{back}</PageActions>}
        <ErrorState message={failure ?? error} onRetry={retry} />
      </>
    );
  if (data !== undefined) return null;
  return placeholder === undefined ? <LoadingState label={label} /> : placeholder;
}
