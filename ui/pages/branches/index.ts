export { BranchesTab } from './BranchesTab.tsx';
export { BranchField, useInitialBranch } from './BranchField.tsx';
export { GroupName } from './GroupName.tsx';
export { InOtherBranch } from './InOtherBranch.tsx';
