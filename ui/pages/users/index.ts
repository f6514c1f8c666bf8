export { roleName } from './roles.ts';
