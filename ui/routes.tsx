import { type ReactNode, useEffect, useState } from 'react';
import { createHashRouter, Navigate, Route, RouterProvider, Routes, useNavigate } from 'react-router-dom';
import type { PermissionKey } from '../db/permission-catalog.ts';
import { routes, slots } from './domains.ts';
import { useAuthz, useUser } from './shell/contexts/session.tsx';
import { subscribe } from './shell/data/api.ts';
import { onDemand } from './shell/kit/on-demand.tsx';
import { AppLayout } from './shell/layout/AppLayout.tsx';
import type { PageRoute } from './shell/layout/domain.ts';
import { LeavingGuard } from './shell/layout/LeavingGuard.tsx';
import { PageBoundary } from './shell/layout/PageBoundary.tsx';

const LoginPage = onDemand(() => import('./pages/sign-in/LoginPage.tsx'));

const publicRoutes = routes.filter(route => route.public).map(toRoute);
const signedInRoutes = routes.filter(route => !route.public).map(toRoute);

/** `LeavingGuard` uses `useBlocker`, which only works in a router like this one. */
export function AppRoutes() {
  const [router] = useState(() => createHashRouter([{ path: '*', Component: Pages }]));
  return <RouterProvider router={router} />;
}

function Pages() {
  const user = useUser();
  return (
    <LeavingGuard>
      <DesktopPushNavigator />
      <PageBoundary>
        <Routes>
          <Route path="/login" element={user ? <Navigate to="/" replace /> : <LoginPage />} />
          {publicRoutes}
          {user && <Route element={<AppLayout slots={slots} />}>{signedInRoutes}</Route>}
          <Route path="*" element={<Navigate to={user ? '/' : '/login'} replace />} />
        </Routes>
      </PageBoundary>
    </LeavingGuard>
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

/** Decides only when the page opens, so that a half-filled form outlasts a permission that is taken away. */
function RequirePermission({ perm, children }: { perm: PermissionKey; children: ReactNode }) {
  const { has, role, loading } = useAuthz();
  const [isOpen, setOpen] = useState(false);
  if (!isOpen && has(perm)) setOpen(true);
  if (isOpen) return children;
  return loading && !role ? null : <Navigate to="/" replace />;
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
