import type { Group } from '../../../db/schema/index.ts';
import type { TextKey } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useDelete } from '../../shell/data/delete.ts';

interface Deletion {
  question: TextKey;
  /** For a group that still has students, with their `{count}`. */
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
