import { groupState } from '../../../common/group-state.ts';
import type { Exam } from '../../../db/schema/index.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useDrafts } from '../../shell/data/drafts.tsx';
import { refuse, useAction } from '../../shell/data/operations.ts';
import { isolated } from '../../shell/display/format.ts';
import { useConfirm } from '../../shell/kit/index.ts';
import type { Question } from '../questions/index.ts';
import { examTitle, hasClosed } from './exam.ts';
import { publishRefusals } from './refusals.ts';

/** Saves all that was typed, then publishes by the stored dates, which a colleague may have set. */
export function usePublishing(after: () => unknown, saveSettings = async () => true) {
  const { t } = useLanguage();
  const drafts = useDrafts();
  return useAction(
    async ({ id }: Pick<Exam, 'id'>) => {
      if (!((await saveSettings()) && (await drafts.send(id)))) return false;
      const stored = await api.exams.get(id);
      // A copy has the dates and the group of the original.
      if (stored && hasClosed(stored)) refuse('exams.validation.dates_passed');
      const group = stored?.groupId && (await api.groups.get(stored.groupId));
      if (group && groupState(group) === 'archived')
        refuse('exams.validation.group_archived', { name: isolated(group.name) });
      const { passingMarks: pass, totalMarks: total = 0 } = stored ?? {};
      // Without a total, the exam has no questions, and the host says so.
      if (pass && total && pass > total) refuse('exams.validation.pass_above_total', { pass, total });
      const place = (stored?.questions ?? []).findIndex(hasRightTwice) + 1;
      if (place > 0) refuse('exams.validation.right_twice', { place });
      return api.exams.publish(id);
    },
    { done: 'exams.toast.published', codes: publishRefusals(t), after },
  );
}

/** Capitals and vowel signs can be what is asked about. */
function hasRightTwice({ options, correctAnswer }: Question) {
  const right = options?.find(({ key }) => key === correctAnswer)?.text;
  return options?.some(({ key, text }) => text && text === right && key !== correctAnswer);
}

/** Asks first, since a closed exam can't be published again. */
export function useEnding(how: 'close' | 'archive', after: () => unknown) {
  const { t } = useLanguage();
  const confirm = useConfirm();
  return useAction(
    async (exam: Pick<Exam, 'id' | 'title' | 'titleAr'>) => {
      const attempts = await api.exams.listAttempts(exam.id);
      const n = attempts.filter(({ status }) => status === 'in_progress').length;
      const isSure = await confirm({
        title: t(`exams.ending.${how}`, { name: examTitle(exam) }),
        body: [t('exams.ending.body'), n > 0 && t('exams.ending.running', { n })].filter(Boolean).join(' '),
        confirmText: t(`exams.actions.${how}`),
        dangerous: true,
        careful: true, // the dialog opens late, so a second Enter for the button may reach it
      });
      return isSure && api.exams[how](exam.id);
    },
    { done: `exams.toast.${how}d`, after },
  );
}
