import type { ListedRequest } from '../../../host/lib/booking/requests.ts';

/** What the user saw when deciding. The host refuses the decision if it has changed. */
export const seenOf = ({ status, paymentStatus }: ListedRequest) => ({ status, paymentStatus });
