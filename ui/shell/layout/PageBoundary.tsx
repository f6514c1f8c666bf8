import { Component, type ReactNode, Suspense } from 'react';
import { useLanguage } from '../contexts/language.tsx';
import { ErrorState } from '../kit/index.ts';

/** Waits for a page's code, and keeps its errors from the rest of the window. */
export class PageBoundary extends Component<{ children: ReactNode }, { error?: unknown }> {
  override state: { error?: unknown } = {};

  static getDerivedStateFromError = (error: unknown) => ({ error });

  retry = () => {
    // After a failed import, the browser doesn't try again until the window is reloaded.
    if (/dynamically imported module|preload/.test(String(this.state.error))) window.location.reload();
    else this.setState({ error: undefined });
  };

  override render() {
    if (this.state.error) return <BrokenPage onRetry={this.retry} />;
    return <Suspense fallback={<div className="page-loading" aria-busy />}>{this.props.children}</Suspense>;
  }
}

function BrokenPage({ onRetry }: { onRetry: () => void }) {
  const { t } = useLanguage();
  return <ErrorState message={t('common.error_generic')} onRetry={onRetry} />;
}
