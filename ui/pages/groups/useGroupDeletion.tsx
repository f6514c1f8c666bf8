import type { Group } from '../../../db/schema/index.ts';
import { type TextKey, useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useDelete } from '../../shell/data/delete.ts';

interface Deletion {
  question: TextKey;
  /** Shown with the `{count}` of students if the group still has any. */
  refusal: TextKey;
  done: TextKey;
  failed: TextKey;
  after: () => unknown;
}

export function useGroupDeletion({ question, refusal, ...texts }: Deletion) {
  const t = useVerticalT();
  return useDelete({
    remove: ({ id }: Group) => api.groups.delete(id),
    usedBy: { count: ({ id }) => api.groups.countActiveSubscriptions(id), refusal },
    async question({ id, name }) {
      const [bookings, requests] = await Promise.all([
        api.subscriptions.listByGroup(id),
        api.bookingRequests.countWaiting(id),
      ]);
      const count = bookings.length + requests;
      return {
        title: t(question),
        body: (
          <>
            <p>{name}</p>
            {count > 0 && <p>{t('groups.delete_loses', { count })}</p>}
          </>
        ),
        careful: count > 0,
      };
    },
    ...texts,
  });
}
