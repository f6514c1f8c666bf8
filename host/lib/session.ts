export type Role = 'super_admin' | 'admin' | 'moderator' | 'teacher' | 'staff';

/** The user as the control service describes it; kept unchanged while the session lasts. */
export interface SessionUser {
  id: string;
  email: string;
  name: string | null;
  role: Role;
  tenantId: string | null;
  isActive: boolean;
  createdAt: string;
}

export interface SessionContext {
  user: SessionUser;
  session: Record<string, unknown> | null;
  /** Opaque; goes to the control service only, never to the screens. */
  token: string;
}

let current: SessionContext | null = null;

export const getCurrentSession = () => current;

export function setCurrentSession(session: SessionContext) {
  current = session;
}

export function clearCurrentSession() {
  current = null;
}
