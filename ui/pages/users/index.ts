export { useResetLink } from './reset-link.ts';
export { canManageRole, roleName } from './roles.ts';
