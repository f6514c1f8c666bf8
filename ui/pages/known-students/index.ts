export { DuplicatePanel } from './DuplicatePanel.tsx';
export { GenderField } from './GenderField.tsx';
export { studentFaults } from './student-faults.ts';
export { useDuplicates } from './useDuplicates.ts';
