import { now } from '../../../common/clock.ts';
import type { ListedBookingCode } from '../../../host/handlers/booking-codes.ts';
import type { GroupWithRelations } from '../../../host/handlers/groups.ts';

const BOOKING_CODE_ALPHABET = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789';

/** A code is worth a seat, so it must not be guessed: a draw beyond the alphabet is dropped, not folded into it. */
function drawSymbol(): string {
  const [byte = 0] = crypto.getRandomValues(new Uint8Array(1));
  return BOOKING_CODE_ALPHABET[byte & 63] ?? drawSymbol();
}

export const generateBookingCode = () =>
  `BK-${now().getFullYear()}-${Array.from({ length: 8 }, drawSymbol).join('')}`;

/** Expiry is never stored as a status, but staff must not hand out a code that the form will refuse. */
export const shownStatus = ({ status, expiresAt }: ListedBookingCode) =>
  status === 'active' && expiresAt && expiresAt < now() ? 'expired' : status;

/** One that a code can pay for. When it is full, there may still be seats for members. */
export type PaidGroup = GroupWithRelations & { membersOnly: boolean };
