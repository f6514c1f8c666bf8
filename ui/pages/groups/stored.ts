import type { CallFailure } from '../../../host/bridge.ts';
import { api } from '../../shell/data/api.ts';

/** The group as it is now: the list on an open page may be hours old. */
export async function loadStored(id: string) {
  const group = await api.groups.get(id);
  if (group) return group;
  throw { code: 'GROUP_NOT_FOUND', message: 'Group not found', name: 'Error' } satisfies CallFailure;
}
