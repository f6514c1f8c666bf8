export { DuplicatePanel } from './DuplicatePanel.tsx';
export { useDuplicates } from './useDuplicates.ts';
