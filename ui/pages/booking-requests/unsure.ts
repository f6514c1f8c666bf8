import type { ListedRequest } from '../../../host/lib/booking/requests.ts';
import { api } from '../../shell/data/api.ts';
import { readStoredJson, store } from '../../shell/data/preferences.ts';

/*
 * Approvals that got no answer, so that nobody has seen the family's code. Their ids are stored on this computer until
 * somebody fetches the code, since the requests may no longer be pending.
 */

const KEY = 'morvelo:unsure_approvals';
const readIds = () => new Set(readStoredJson<string[]>(KEY));

export const isUnsure = ({ id }: Pick<ListedRequest, 'id'>) => readIds().has(id);

export function markUnsure({ id }: Pick<ListedRequest, 'id'>, unsure: boolean) {
  const ids = readIds();
  if (unsure) ids.add(id);
  else ids.delete(id);
  store(KEY, ids.size ? JSON.stringify([...ids]) : null);
}

/** The requests that this user has approved. Requests of another centre that uses this computer can't be loaded. */
export async function loadUnsure(userId?: string) {
  const found = await Promise.all(
    Array.from(readIds(), id => api.bookingRequests.get(id, { proof: false }).catch(() => null)),
  );
  return found.filter(
    request => request?.status === 'approved' && request.reviewedBy === userId,
  ) as ListedRequest[];
}
