export { ChangedGroup, ChangedTerms } from './ChangedTerms.tsx';
export { CommissionsTab } from './CommissionsTab.tsx';
export { useUnsettledPay } from './useUnsettledPay.ts';
