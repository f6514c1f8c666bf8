import { createContext, type ReactNode, useContext, useMemo } from 'react';
import type { PermissionKey } from '../../../host/lib/identity/permission-catalog.ts';
import { api } from '../data/api.ts';
import { useOperation } from '../data/operations.ts';
import { VerticalContext } from './vertical.ts';

export type User = NonNullable<Awaited<ReturnType<typeof api.auth.getSession>>['user']>;

/** Who is signed in. Every sign-in and sign-out reloads the window, so it never changes under a screen. */
export const UserContext = createContext<User | null>(null);
export const useUser = () => useContext(UserContext);

const AuthzContext = createContext<ReturnType<typeof useMyPermissions> | null>(null);

/** What the signed-in user may see: `has('groups.create')`. The host checks every change by itself. */
export function useAuthz() {
  const authz = useContext(AuthzContext);
  if (!authz) throw new Error('useAuthz must be used inside AuthzProvider');
  return authz;
}

export const AuthzProvider = ({ children }: { children: ReactNode }) => (
  <AuthzContext value={useMyPermissions()}>{children}</AuthzContext>
);

function useMyPermissions() {
  const user = useUser();
  const { data, loading, reload } = useOperation(
    async () => (user ? await fetchMyPermissions().catch(reported('Authz init failed')) : null),
    [user],
  );
  return useMemo(() => {
    const permissions = data?.permissions ?? [];
    const has = (key: PermissionKey) => permissions.includes('*') || permissions.includes(key);
    const role = data?.role ?? null;
    const isAdmin = role === 'admin' || role === 'super_admin';
    return { role, isAdmin, permissions, has, loading, refresh: reload };
  }, [data, loading, reload]);
}

const fetchMyPermissions = () => api.authz.getMine();

export function VerticalProvider({ children }: { children: ReactNode }) {
  const user = useUser();
  const { data, loading, reload } = useOperation(
    async () =>
      user ? await api.tenants.getVertical().catch(reported('[VerticalContext] load failed')) : null,
    [user],
  );
  const context = useMemo(() => {
    const vertical = data?.vertical ?? 'school';
    return { vertical, isAcademic: vertical === 'academic', summary: data ?? null, loading, reload };
  }, [data, loading, reload]);
  return <VerticalContext value={context}>{children}</VerticalContext>;
}

/** The shell goes on without what could not be loaded. */
const reported = (message: string) => (error: unknown) => {
  console.error(message, error);
  return null;
};
