import type { Group } from '../../../db/schema/index.ts';
import type { TextKey } from '../../shell/contexts/language.tsx';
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

export const useGroupDeletion = ({ refusal, ...texts }: Deletion) =>
  useDelete({
    remove: ({ id }: Group) => api.groups.delete(id),
    usedBy: { count: ({ id }) => api.groups.countActiveSubscriptions(id), refusal },
    nameOf: ({ name }) => name,
    ...texts,
  });
