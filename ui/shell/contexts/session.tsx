import { createContext, type ReactNode, useContext, useMemo, useState } from 'react';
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
  const { data, loading, reload } = useSessionData(fetchMyPermissions, 'Authz init failed');
  return useMemo(() => {
    const permissions = data?.permissions ?? [];
    const has = (key: PermissionKey) => permissions.includes('*') || permissions.includes(key);
    const role = data?.role ?? null;
    const isAdmin = role === 'admin' || role === 'super_admin';
    return { role, isAdmin, permissions, has, loading, refresh: reload };
  }, [data, loading, reload]);
}

const fetchMyPermissions = () => api.authz.getMine();
const fetchVertical = () => api.tenants.getVertical();

export function VerticalProvider({ children }: { children: ReactNode }) {
  const { data, loading, reload } = useSessionData(fetchVertical, '[VerticalContext] load failed');
  const context = useMemo(() => {
    const vertical = data?.vertical ?? 'school';
    return { vertical, isAcademic: vertical === 'academic', summary: data ?? null, loading, reload };
  }, [data, loading, reload]);
  return <VerticalContext value={context}>{children}</VerticalContext>;
}

const RETRY_MS = 3000;

/**
 * What the whole window knows of the signed-in user; null without one, and after a failure. The shell goes on
 * without it then, and asks until it comes: or a moment without the database would last until the next start.
 */
export function useSessionData<T>(load: () => Promise<T>, failure: string) {
  const user = useUser();
  const [failed, setFailed] = useState(false);
  return useOperation(
    async () => {
      if (!user) return null;
      const answer = await load().catch(error => {
        console.error(failure, error);
        return null;
      });
      setFailed(answer === null);
      return answer;
    },
    [user, load, failure],
    { pollMs: failed ? RETRY_MS : undefined, lasting: true },
  );
}
