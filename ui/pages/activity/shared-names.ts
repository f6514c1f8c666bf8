import { fold } from '../../../common/search.ts';
import type { ActivityEntry } from '../../../host/handlers/activity.ts';
import { api } from '../../shell/data/api.ts';
import { useOperation } from '../../shell/data/operations.ts';

/**
 * Gives the address of an entry's user if another account has the same name. Everybody can change his own name, also to
 * a colleague's.
 */
export function useSharedNames() {
  const { data: users } = useOperation(api.users.list, [], { silent: true });
  return ({ userId, userName, userEmail }: ActivityEntry) => {
    const isNamesake = ({ id, name }: { id: string; name: string | null }) =>
      id !== userId && fold(name ?? '') === fold(userName ?? '');
    return userName && users?.some(isNamesake) ? userEmail : null;
  };
}
