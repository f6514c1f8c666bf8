export { BulkImportDialog } from './BulkImportDialog.tsx';
export {
  groupsImportConfig,
  studentsImportConfig,
  subjectsImportConfig,
  teachersImportConfig,
} from './configs.ts';
