/*
 * Builds the action that closes or archives an exam, with `how` choosing the api call and the
 * texts.
 */
import type { Exam } from '../../../db/schema/index.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useAction } from '../../shell/data/operations.ts';
import { useConfirm } from '../../shell/kit/index.ts';

/** Takes an exam from its students for good. Whoever does so while some are sitting it is asked first. */
export function useEnding(how: 'close' | 'archive', after: (ended: Exam) => unknown) {
  const { t } = useLanguage();
  const confirm = useConfirm();
  return useAction(
    async ({ id }: Pick<Exam, 'id'>) => {
      // The attempts are fetched when the action runs, so the number in the question is current.
      const attempts = await api.exams.listAttempts(id);
      const n = attempts.filter(({ status }) => status === 'in_progress').length;
      const question = {
        title: t(`exams.ending.${how}`),
        body: t('exams.ending.body', { n }),
        confirmText: t(`exams.actions.${how}`),
        dangerous: true,
      };
      // With nobody sitting the exam, no question is asked. A no gives false, and the exam is left
      // as it is.
      return (n === 0 || (await confirm(question))) && api.exams[how](id);
    },
    { done: `exams.toast.${how}d`, after },
  );
}
