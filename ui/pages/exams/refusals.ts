import type { Gap } from '../../../common/questions.ts';
import type { Translate } from '../../shell/contexts/language.tsx';
import type { ActionOptions } from '../../shell/data/operations.ts';

type Codes = ActionOptions<[], unknown>['codes'];
type PlacedGap = { place: number; gap: Gap };

/** The host names the first few incomplete questions, and the `count` of all. */
export const publishRefusals = (t: Translate): Codes => ({
  EXAM_EMPTY: 'exams.refusal.empty',
  EXAM_INCOMPLETE({ details }) {
    const { count, named } = details as { count: number; named: PlacedGap[] };
    const problems = named.map(({ place, gap }) => t(`exams.refusal.publish.${gap}`, { place }));
    if (count > named.length) problems.push(t('exams.refusal.more', { n: count - named.length }));
    return { key: 'exams.refusal.incomplete', params: { count, problems: problems.join(' • ') } };
  },
});

/** For adding questions from a bank. */
export const PULL_REFUSALS: Codes = {
  QUESTION_INCOMPLETE({ details }) {
    const { place, gap } = details as PlacedGap;
    return { key: `exams.refusal.pull.${gap}`, params: { place } };
  },
};
