export { GroupBadge } from './GroupBadge.tsx';
export { GroupFilters, useGroupFilters } from './GroupFilters.tsx';
export { Seats, SeatsBar } from './Seats.tsx';
export { useGroupHead } from './useGroupHead.ts';
