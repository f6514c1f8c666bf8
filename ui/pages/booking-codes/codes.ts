import { now } from '../../../common/clock.ts';
import type { ListedBookingCode } from '../../../host/handlers/booking-codes.ts';
import type { GroupWithRelations } from '../../../host/handlers/groups.ts';

const BOOKING_CODE_ALPHABET = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789';

/** Draws again outside the alphabet: a remainder would make some letters likelier, and codes easier to guess. */
function drawSymbol(): string {
  const [byte = 0] = crypto.getRandomValues(new Uint8Array(1));
  return BOOKING_CODE_ALPHABET[byte & 63] ?? drawSymbol();
}

export const generateBookingCode = () =>
  `BK-${now().getFullYear()}-${Array.from({ length: 8 }, drawSymbol).join('')}`;

/** Expired codes are stored as active. */
export const shownStatus = ({ status, expiresAt }: ListedBookingCode) =>
  status === 'active' && expiresAt && expiresAt < now() ? 'expired' : status;

/** `membersOnly`: full, but open to members, who get seats above the capacity. */
export type GroupForCode = GroupWithRelations & { membersOnly: boolean };
