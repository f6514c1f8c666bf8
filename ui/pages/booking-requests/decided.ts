import type { ListedRequest } from '../../../host/lib/booking/requests.ts';
import { api } from '../../shell/data/api.ts';
import { refuse } from '../../shell/data/operations.ts';
import { isolated } from '../../shell/display/format.ts';

/** What a decision goes by: the host refuses it if that has changed. */
export const seenOf = ({ status, paymentStatus }: ListedRequest) => ({ status, paymentStatus });

/** The list may be old: stops a decision that somebody else has taken meanwhile, and says who. */
export async function refuseIfDecided({ id }: ListedRequest) {
  const present = await api.bookingRequests.get(id, { proof: false });
  if (!present || present.status === 'pending') return;
  const { status, reviewedBy } = present;
  const reviewer = reviewedBy && (await api.users.get(reviewedBy).catch(() => null));
  refuse(`booking_requests.decided.${status}`, {
    name: isolated(reviewer ? reviewer.name || reviewer.email : '—'),
  });
}
