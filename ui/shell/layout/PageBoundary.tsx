import { Component, type ReactNode, Suspense } from 'react';
import { useLanguage } from '../contexts/language.tsx';
import { ErrorState } from '../kit/index.ts';

/** Waits for a page's code, and keeps its errors from the rest of the window. */
export class PageBoundary extends Component<{ children: ReactNode }, { error?: unknown }> {
  override state: { error?: unknown } = {};

  static getDerivedStateFromError = (error: unknown) => ({ error });

  override render() {
    if (this.state.error) return <BrokenPage />;
    return <Suspense fallback={<div className="page-loading" aria-busy />}>{this.props.children}</Suspense>;
  }
}

function BrokenPage() {
  const { t } = useLanguage();
  return <ErrorState message={t('common.error_generic')} onRetry={() => window.location.reload()} />;
}
