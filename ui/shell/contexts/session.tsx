import { createContext, type ReactNode, useContext, useEffect, useMemo } from 'react';
import type { PermissionKey } from '../../../db/permission-catalog.ts';
import { api, leaveSession } from '../data/api.ts';
import { REGULARLY, useOperation } from '../data/operations.ts';
import { VerticalContext } from './vertical.ts';

export type User = NonNullable<Awaited<ReturnType<typeof api.auth.getSession>>['user']>;

/** Who is signed in. Every sign-in and sign-out reloads the window, so it never changes under a screen. */
export const UserContext = createContext<User | null>(null);
export const useUser = () => useContext(UserContext);

const AuthzContext = createContext<ReturnType<typeof useMyPermissions> | null>(null);

/** What the signed-in user may see: `has('groups.create')`. The host checks every operation itself. */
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
  const isDismissed = data?.role === null;
  useEffect(() => {
    if (isDismissed) leaveSession();
  }, [isDismissed]);

  return useMemo(() => {
    const permissions = data?.permissions ?? [];
    const has = (key: PermissionKey) => permissions.includes('*') || permissions.includes(key);
    const role = data?.role ?? null;
    const isAdmin = role === 'admin' || role === 'super_admin';
    /** Teachers don't see each other's pay. */
    const seesPay = role !== null && role !== 'teacher';
    return { role, isAdmin, seesPay, permissions, has, loading, refresh: reload };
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

/**
 * Data about the signed-in user for the whole window; null without a user. Reloaded regularly, since windows stay open
 * for weeks, and with every page that is opened, since the user may have heard of a new permission or branch.
 */
export function useSessionData<T>(load: () => Promise<T>, failure: string) {
  const user = useUser();
  return useOperation(
    async () => {
      if (!user) return null;
      try {
        return await load();
      } catch (error) {
        console.error(failure, error);
        throw error;
      }
    },
    [user, load, failure],
    { silent: true, ofWindow: true, ...REGULARLY },
  );
}
