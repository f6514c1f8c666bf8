export { ChangedTeacher, ChangedTerms } from './ChangedTerms.tsx';
export { CommissionsTab } from './CommissionsTab.tsx';
