import { type ComponentType, lazy, type ReactNode, useEffect } from 'react';
import { HashRouter, Navigate, Route, Routes, useNavigate } from 'react-router-dom';
import type { PermissionKey } from '../host/lib/identity/permission-catalog.ts';
import { useAuthz, useUser } from './shell/contexts/session.tsx';
import { subscribe } from './shell/data/api.ts';
import { AppLayout, LoadingBoundary } from './shell/layout/AppLayout.tsx';
import { QuietPage } from './shell/layout/QuietPage.tsx';

const LoginPage = lazy(() => import('./pages/sign-in/LoginPage.tsx'));
const SemestersPage = lazy(() => import('./pages/semesters/SemestersPage.tsx'));
const SemestersArchivePage = lazy(() => import('./pages/semesters/SemestersArchivePage.tsx'));

/** Pages that anyone may see, without the shell around them. */
const PUBLIC_PAGES: Record<string, ComponentType> = {
  '/booking': QuietPage,
  '/booking/:groupId': QuietPage,
  '/booking/cancel/:token': QuietPage,
  '/:tenantSlug/booking': QuietPage,
  '/:tenantSlug/booking/:groupId': QuietPage,
  '/:tenantSlug/booking/cancel/:token': QuietPage,
};

/** Pages of a signed-in user. Each one's code is loaded when it is first opened: `lazy(() => import(…))`. */
const PAGES: Record<string, ComponentType> = {
  '/': QuietPage,
  '/teachers': QuietPage,
  '/teachers/archive': QuietPage,
  '/teachers/:id': QuietPage,
  '/subjects': QuietPage,
  '/subjects/archive': QuietPage,
  '/academic-structure': QuietPage,
  '/semesters': SemestersPage,
  '/semesters/archive': SemestersArchivePage,
  '/groups': QuietPage,
  '/groups/archive': QuietPage,
  '/students': QuietPage,
  '/students/:id': QuietPage,
  '/notifications': QuietPage,
  '/bookings': QuietPage,
  '/bookings/archive': QuietPage,
  '/booking-codes': QuietPage,
  '/booking-requests': QuietPage,
  '/forms': QuietPage,
  '/attendance': QuietPage,
  '/attendance/archive': QuietPage,
  '/schedule': guarded('schedule.view', QuietPage),
  '/reports': QuietPage,
  '/exams': QuietPage,
  '/exams/:id': QuietPage,
  '/question-banks': QuietPage,
  '/question-banks/:id': QuietPage,
  '/inventory': QuietPage,
  '/memberships': QuietPage,
  '/memberships/:tierId': QuietPage,
  '/users': guarded('users.view', QuietPage),
  '/users/:id': QuietPage,
  '/profile': QuietPage,
  '/permissions': guarded('page.access_control.manage', QuietPage),
  '/activity': QuietPage,
  '/settings': QuietPage,
  '/support': QuietPage,
};

export function AppRoutes() {
  const user = useUser();
  return (
    <HashRouter>
      <DesktopPushNavigator />
      <LoadingBoundary>
        <Routes>
          <Route path="/login" element={user ? <Navigate to="/" replace /> : <LoginPage />} />
          {toRoutes(PUBLIC_PAGES)}
          {user && <Route element={<AppLayout />}>{toRoutes(PAGES)}</Route>}
          <Route path="*" element={<Navigate to={user ? '/' : '/login'} replace />} />
        </Routes>
      </LoadingBoundary>
    </HashRouter>
  );
}

const toRoutes = (pages: Record<string, ComponentType>) =>
  Object.entries(pages).map(([path, Page]) => <Route key={path} path={path} element={<Page />} />);

/** Sends who lacks the permission to the dashboard. */
function guarded(perm: PermissionKey, Page: ComponentType) {
  return () => (
    <RequirePermission perm={perm}>
      <Page />
    </RequirePermission>
  );
}

function RequirePermission({ perm, children }: { perm: PermissionKey; children: ReactNode }) {
  const { has, loading } = useAuthz();
  if (loading) return null;
  return has(perm) ? children : <Navigate to="/" replace />;
}

/** Opens the page that a clicked desktop notification points to. */
function DesktopPushNavigator() {
  const navigate = useNavigate();
  useEffect(
    () => subscribe('desktopPush.onNavigate', ({ link }) => link?.startsWith('/') && navigate(link)),
    [navigate],
  );
  return null;
}
