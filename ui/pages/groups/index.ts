export { GroupFilters, useGroupFilters } from './GroupFilters.tsx';
export { ScheduleTimes } from './ScheduleTimes.tsx';
export { Seats, SeatsBar } from './Seats.tsx';
