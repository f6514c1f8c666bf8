export { GroupExamsDialog } from './GroupExamsDialog.tsx';
export { StudentExamsTab } from './StudentExamsTab.tsx';
