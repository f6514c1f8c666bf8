export { ActivityRow } from './ActivityRow.tsx';
