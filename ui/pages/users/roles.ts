import { isTextKey } from '../../../common/texts.ts';
import type { StaffRole } from '../../../db/schema/auth.ts';
import type { Translate } from '../../shell/contexts/language.tsx';

/** From the most junior up. There is one owner, and nobody is made one. */
export const ASSIGNABLE_ROLES: StaffRole[] = ['staff', 'teacher', 'moderator', 'admin'];

/** Other programs write the column too: a role that we don't know shows as it is stored. */
export function roleName(role: string, t: Translate) {
  const key = `users.role.${role}` as const;
  return isTextKey(key) ? t(key) : role;
}

export const roleOptions = (roles: StaffRole[], t: Translate) =>
  roles.map(value => ({ value, label: roleName(value, t) }));

/** Whether a row's actions are offered. The host's rule is stricter, and has the last word. */
export const canManageRole = (caller: string | null, target: StaffRole) =>
  caller === 'super_admin' || (caller === 'admin' && target !== 'super_admin');
