import { now } from '../../../common/clock.ts';
import { plain } from '../../../common/search.ts';
import type { ListedBookingCode } from '../../../host/handlers/booking-codes.ts';
import type { GroupWithRelations } from '../../../host/handlers/groups.ts';
import { listTraits } from '../../shell/display/format.ts';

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

/** "Sat 4 (30)", with the term if there are several. */
export function groupsOf(codes: ListedBookingCode[]) {
  const hasTerms = new Set(codes.map(({ group }) => group?.semester)).size > 1;
  const byGroup = Map.groupBy(codes, ({ group }) => group?.id);
  return Array.from(byGroup.values(), ofGroup => {
    const { name = '—', semester } = ofGroup[0]?.group ?? {};
    return `${listTraits(name, hasTerms ? semester : null)} (${ofGroup.length})`;
  });
}

/** A term is meant by its first word, or with another word: "الأول" alone would find all codes of "الترم الأول". */
export const isTermMeant = (term: string, search: string) =>
  search.trim().includes(' ') || plain(term).startsWith(plain(search));

/** `membersOnly`: full, but open to members, who get seats above the capacity. */
export type GroupForCode = GroupWithRelations & { membersOnly: boolean };
