export { BranchesTab } from './BranchesTab.tsx';
export { BranchField, useBranchOfNew } from './BranchField.tsx';
