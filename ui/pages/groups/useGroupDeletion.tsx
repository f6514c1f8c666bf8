import type { Group } from '../../../db/schema/index.ts';
import { type TextKey, useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useDelete } from '../../shell/data/delete.ts';
import { useUnsettledPay } from '../commissions/index.ts';

interface Deletion {
  question: TextKey;
  /** For a group that still has students, with their `{count}`. */
  refusal: TextKey;
  done: TextKey;
  failed: TextKey;
  after: () => unknown;
}

export function useGroupDeletion({ question, refusal, ...texts }: Deletion) {
  const t = useVerticalT();
  const tellUnsettledPay = useUnsettledPay();
  return useDelete({
    remove: ({ id }: Group) => api.groups.delete(id),
    usedBy: { count: ({ id }) => api.groups.countActiveSubscriptions(id), refusal },
    question: async ({ id, name }) => {
      const lost = await tellUnsettledPay({ groupId: id });
      return { title: t(question), body: [name, lost].map(text => text && <p key={text}>{text}</p>) };
    },
    ...texts,
  });
}
