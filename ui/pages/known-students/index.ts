export { DuplicatePanel } from './DuplicatePanel.tsx';
export { type PhoneLimits, phoneFaults } from './phone-faults.ts';
export { useDuplicates } from './useDuplicates.ts';
