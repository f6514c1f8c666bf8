import { type ReactNode, Suspense, useEffect, useState } from 'react';
import { useLocation, useOutlet } from 'react-router-dom';
import { AppHeader } from './AppHeader.tsx';
import { useLanguage } from './language.tsx';
import { Sidebar } from './Sidebar.tsx';
import { UpdateToast } from './updates.tsx';

/** What stands around every page of a signed-in user. */
export const AppLayout = () => (
  <div className="app">
    <Sidebar />
    <div className="column">
      <AppHeader />
      <PageArea />
    </div>
    <UpdateToast />
  </div>
);

/** The page that is left fades out above the next one, which loads meanwhile and fades in after it. */
function PageArea() {
  const { dir } = useLanguage();
  const { pathname } = useLocation();
  const page = { pathname, outlet: useOutlet() };
  const [last, setLast] = useState(page);

  // biome-ignore lint/correctness/useExhaustiveDependencies: only another path makes another page
  useEffect(() => {
    const transition = setTimeout(() => setLast(page), 360);
    return () => clearTimeout(transition);
  }, [pathname]);

  return (
    <div className="pages" dir={dir}>
      {last.pathname !== pathname && (
        <div key={last.pathname} className="page leaving" inert>
          <div className="page-inner">{last.outlet}</div>
        </div>
      )}
      <main key={pathname} className="page">
        <div className="page-inner">
          <LoadingBoundary>{page.outlet}</LoadingBoundary>
        </div>
      </main>
    </div>
  );
}

/** Keeps the place of a page whose code is still being loaded. */
export const LoadingBoundary = ({ children }: { children: ReactNode }) => (
  <Suspense fallback={<div className="page-loading" aria-busy />}>{children}</Suspense>
);
