export { CommissionsTab } from './CommissionsTab.tsx';
export { SettledEarly } from './SettledEarly.tsx';
