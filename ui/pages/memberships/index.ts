export { BulkAssignTierDialog } from './BulkAssignTierDialog.tsx';
export { StudentMembershipTab } from './student/StudentMembershipTab.tsx';
export { TierBadge, tierColor, tierName } from './tier-look.tsx';
