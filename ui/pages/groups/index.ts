export { GroupBadge } from './GroupBadge.tsx';
export { GroupColumns } from './GroupColumns.tsx';
export { GroupFilters, useGroupFilters } from './GroupFilters.tsx';
export { Seats, SeatsBar } from './Seats.tsx';
