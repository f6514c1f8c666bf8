import type { ListedRequest } from '../../../host/lib/booking/requests.ts';
import { api } from '../../shell/data/api.ts';
import { readStoredJson, store } from '../../shell/data/preferences.ts';

/*
 * Approvals whose answers were lost: nobody has the families' codes. They are kept on this computer until somebody
 * fetches the codes, for by then they aren't among the pending requests.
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

/** Those of this user that were stored. What can't be read belongs to another centre's desk on this computer. */
export async function loadUnsure(userId?: string) {
  const found = await Promise.all(
    Array.from(readIds(), id => api.bookingRequests.get(id, { proof: false }).catch(() => null)),
  );
  return found.filter(
    request => request?.status === 'approved' && request.reviewedBy === userId,
  ) as ListedRequest[];
}
