import { lazy, type ReactNode, useEffect, useState } from 'react';
import { createHashRouter, Navigate, Route, RouterProvider, Routes, useNavigate } from 'react-router-dom';
import type { PermissionKey } from '../host/lib/identity/permission-catalog.ts';
import { routes, slots } from './families.ts';
import { useAuthz, useUser } from './shell/contexts/session.tsx';
import { subscribe } from './shell/data/api.ts';
import { AppLayout } from './shell/layout/AppLayout.tsx';
import type { PageRoute } from './shell/layout/family.ts';
import { LeavingGuard } from './shell/layout/LeavingGuard.tsx';
import { PageBoundary } from './shell/layout/PageBoundary.tsx';

const LoginPage = lazy(() => import('./pages/sign-in/LoginPage.tsx'));

const publicRoutes = routes.filter(route => route.public).map(toRoute);
const signedInRoutes = routes.filter(route => !route.public).map(toRoute);

/** The router is one that can hold a way back until the user has agreed to it. */
export function AppRoutes() {
  const [router] = useState(() => createHashRouter([{ path: '*', Component: Pages }]));
  return <RouterProvider router={router} />;
}

function Pages() {
  const user = useUser();
  return (
    <>
      <LeavingGuard />
      <DesktopPushNavigator />
      <PageBoundary>
        <Routes>
          <Route path="/login" element={user ? <Navigate to="/" replace /> : <LoginPage />} />
          {publicRoutes}
          {user && <Route element={<AppLayout slots={slots} />}>{signedInRoutes}</Route>}
          <Route path="*" element={<Navigate to={user ? '/' : '/login'} replace />} />
        </Routes>
      </PageBoundary>
    </>
  );
}

function toRoute({ path, page: Page, permission }: PageRoute) {
  const element = permission ? (
    <RequirePermission perm={permission}>
      <Page />
    </RequirePermission>
  ) : (
    <Page />
  );
  return <Route key={path} path={path} element={element} />;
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
