import type { Teacher } from '../../../db/schema/index.ts';
import type { TextKey } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useDelete } from '../../shell/data/delete.ts';
import { useAction } from '../../shell/data/operations.ts';
import { useArchiveQuestion } from './useArchiveQuestion.tsx';
import { useRemovalQuestion } from './useRemovalQuestion.ts';

export function useTeacherRemoval(question: TextKey, after: () => unknown) {
  const confirmArchive = useArchiveQuestion();
  const archive = useAction(
    async (teacher: Teacher, isTold = false) =>
      (isTold || (await confirmArchive(teacher))) && api.teachers.archive(teacher.id),
    { done: 'teachers.toast.archived', failed: 'teachers.toast.archive_failed', after },
  );
  const remove = useDelete({
    remove: ({ id }: Teacher) => api.teachers.delete(id),
    usedBy: { count: ({ id }) => api.teachers.countGroups(id), refusal: 'teachers.toast.has_groups' },
    question: useRemovalQuestion(question, teacher => archive(teacher, true)),
    done: 'teachers.toast.deleted',
    failed: 'teachers.toast.delete_failed',
    after,
  });
  return { archive, remove };
}
