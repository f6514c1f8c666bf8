export { GroupFilters, useGroupFilters } from './GroupFilters.tsx';
export { useRestoreGroup } from './restore.tsx';
export { Seats, SeatsBar } from './Seats.tsx';
export { useGroupHead } from './useGroupHead.ts';
