import type { ListedRequest } from '../../../host/lib/booking/requests.ts';
import { api } from '../../shell/data/api.ts';
import { refuse } from '../../shell/data/operations.ts';
import { isolated } from '../../shell/display/format.ts';

/** What the user saw when deciding. The host refuses the decision if it has changed. */
export const seenOf = ({ status, paymentStatus }: ListedRequest) => ({ status, paymentStatus });

/** Stops the action if a colleague has decided meanwhile, and says who. */
export async function refuseIfDecided({ id }: ListedRequest) {
  const present = await api.bookingRequests.get(id, { proof: false });
  if (!present || present.status === 'pending') return;
  const { status, reviewedBy } = present;
  const reviewer = reviewedBy && (await api.users.get(reviewedBy).catch(() => null));
  refuse(`booking_requests.decided.${status}`, {
    name: isolated(reviewer ? reviewer.name || reviewer.email : '—'),
  });
}
