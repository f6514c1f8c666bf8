export { useTellArchived } from './archived.ts';
export { GroupFilters, useGroupFilters } from './GroupFilters.tsx';
export { otherSeats } from './other-seats.ts';
export { useRestoreGroup } from './restore.tsx';
export { Seats, SeatsBar } from './Seats.tsx';
export { useGroupHead } from './useGroupHead.ts';
export { useSeating, useSecondSeat } from './useSecondSeat.ts';
export { WaitingNote } from './WaitingNote.tsx';
export { countWaiting, useLeadToWaiting } from './waiting.ts';
