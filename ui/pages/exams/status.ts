import type { Exam } from '../../../db/schema/index.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useDrafts } from '../../shell/data/drafts.tsx';
import { refuse, useAction } from '../../shell/data/operations.ts';
import { useConfirm } from '../../shell/kit/index.ts';
import { hasClosed } from './exam.ts';
import { publishRefusals } from './refusals.ts';

interface PublishingOptions {
  after: (published: Exam) => unknown;
  saveSettings?: () => Promise<boolean>;
  leadToClosing: () => void;
}

/** Offers an exam to its students, once all that was typed into it is stored. */
export function usePublishing({ after, saveSettings = async () => true, leadToClosing }: PublishingOptions) {
  const { t } = useLanguage();
  const drafts = useDrafts();
  return useAction(
    async (exam: Pick<Exam, 'id' | 'closeAt'>) => {
      if (hasClosed(exam)) {
        leadToClosing();
        refuse('exams.validation.closing_passed');
      }
      return (await saveSettings()) && (await drafts.send(exam.id)) && api.exams.publish(exam.id);
    },
    { done: 'exams.toast.published', codes: publishRefusals(t), after },
  );
}

/** Takes an exam from its students for good. Whoever does so while some are sitting it is asked first. */
export function useEnding(how: 'close' | 'archive', after: (ended: Exam) => unknown) {
  const { t } = useLanguage();
  const confirm = useConfirm();
  return useAction(
    async ({ id }: Pick<Exam, 'id'>) => {
      const attempts = await api.exams.listAttempts(id);
      const n = attempts.filter(({ status }) => status === 'in_progress').length;
      const question = {
        title: t(`exams.ending.${how}`),
        body: t('exams.ending.body', { n }),
        confirmText: t(`exams.actions.${how}`),
        dangerous: true,
      };
      return (n === 0 || (await confirm(question))) && api.exams[how](id);
    },
    { done: `exams.toast.${how}d`, after },
  );
}
