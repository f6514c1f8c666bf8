import { isTextKey } from '../../../common/texts.ts';
import type { StaffRole } from '../../../db/schema/auth.ts';
import type { Translate } from '../../shell/contexts/language.tsx';

/** From the most junior up. Without the owner: a centre has only one. */
export const ASSIGNABLE_ROLES: StaffRole[] = ['staff', 'teacher', 'moderator', 'admin'];

/** Other programs store further roles, which are shown as they are. */
export function roleName(role: string, t: Translate) {
  const key = `users.role.${role}` as const;
  return isTextKey(key) ? t(key) : role;
}

export const roleOptions = (roles: StaffRole[], t: Translate) =>
  roles.map(value => ({ value, label: roleName(value, t) }));

/** Whether a user's actions are offered. The host's rule is stricter. */
export const canManageRole = (caller: string | null, target: StaffRole) =>
  caller === 'super_admin' || (caller === 'admin' && target !== 'super_admin');
