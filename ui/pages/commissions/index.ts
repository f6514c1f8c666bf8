export { ChangedGroup, ChangedTerms } from './ChangedTerms.tsx';
export { CommissionsTab } from './CommissionsTab.tsx';
