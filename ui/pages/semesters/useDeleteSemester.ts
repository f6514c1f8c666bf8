import type { Semester } from '../../../db/schema/index.ts';
import { type TextKey, useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { refuse, useAction } from '../../shell/data/operations.ts';
import { useConfirm } from '../../shell/kit/index.ts';

type Texts = Record<'question' | 'hasGroups' | 'done' | 'failed', TextKey>;

/** Deletes a semester for good, once nothing belongs to it and the person is sure. */
export function useDeleteSemester(reload: () => void, { question, hasGroups, done, failed }: Texts) {
  const t = useVerticalT();
  const confirm = useConfirm();
  return useAction(
    async ({ id }: Semester) => {
      if (await api.semesters.countGroups(id)) refuse(hasGroups);
      const sure = await confirm({ title: t(question), confirmText: t('common.delete'), dangerous: true });
      if (!sure) return false;
      await api.semesters.delete(id);
      reload();
    },
    { done, failed },
  );
}
