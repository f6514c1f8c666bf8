import type { ReactNode } from 'react';
import { refreshShown } from '../data/outdated.ts';
import { ErrorState, LoadingState, PageActions } from '../kit/index.ts';

/** What `useOperation` answers, as far as waiting for it is concerned. */
export interface Load {
  data?: unknown;
  error?: string;
  loading: boolean;
  reload: () => void;
}

interface PendingProps {
  operation: Load;
  /** In place of "Loading...". */
  label?: string;
  /** In place of the whole loading mark: a skeleton, or null on a page that is drawn before its data. */
  placeholder?: ReactNode;
  /** In place of the error's own text. */
  failure?: string;
  /** The way out of a page that could not load, and shows nothing else. */
  back?: ReactNode;
}

/**
 * What a load shows besides its data: a failure, with a retry, whether rows stand or not; and while there is no data,
 * that it is on its way. So it stands in place of a page, `if (!groups.data) return <Pending operation={groups} />`,
 * or above a list, whose "nothing here" is for `data` that is empty, never for data that is missing.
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
