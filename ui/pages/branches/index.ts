export { BranchesTab } from './BranchesTab.tsx';
