import { Component, type ReactNode } from 'react';
import { useLanguage } from '../contexts/language.tsx';
import { ErrorState } from '../kit/index.ts';

/** Keeps a page's errors from the rest of the window. */
export class PageBoundary extends Component<{ children: ReactNode }, { error?: unknown }> {
  override state: { error?: unknown } = {};

  static getDerivedStateFromError = (error: unknown) => ({ error });

  override render() {
    return this.state.error ? <BrokenPage /> : this.props.children;
  }
}

function BrokenPage() {
  const { t } = useLanguage();
  return <ErrorState message={t('common.error_generic')} onRetry={() => window.location.reload()} />;
}
