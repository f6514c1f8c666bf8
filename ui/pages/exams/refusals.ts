import type { Gap } from '../../../common/questions.ts';
import type { Translate } from '../../shell/contexts/language.tsx';
import type { ActionOptions } from '../../shell/data/operations.ts';

type Codes = ActionOptions<[], unknown>['codes'];
type PlacedGap = { place: number; gap: Gap };

/** Why an exam can't be published. Of its incomplete questions the host names the first few. */
export const publishRefusals = (t: Translate): Codes => ({
  EXAM_EMPTY: 'exams.refusal.empty',
  EXAM_INCOMPLETE({ details }) {
    const { count, named } = details as { count: number; named: PlacedGap[] };
    const problems = named.map(({ place, gap }) => t(`exams.refusal.publish.${gap}`, { place }));
    if (count > named.length) problems.push(t('exams.refusal.more', { n: count - named.length }));
    return { key: 'exams.refusal.incomplete', params: { count, problems: problems.join(' • ') } };
  },
});

/** Why questions can't be taken from a bank. */
export const PULL_REFUSALS: Codes = {
  QUESTION_INCOMPLETE({ details }) {
    const { place, gap } = details as PlacedGap;
    return { key: `exams.refusal.pull.${gap}`, params: { place } };
  },
};
