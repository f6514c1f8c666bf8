import { findGap, type QuestionContent, sumOfMarks } from '../../../common/questions.ts';
import { checkQuestionForPublish } from '../questions/checks.ts';
import { codedError } from '../reasons.ts';

const PROBLEMS_NAMED = 3;

/** The questions must be in the exam's order, since the error names their numbers. */
export function assertPublishable(questions: QuestionContent[]) {
  const problems = questions.flatMap((question, i) => checkQuestionForPublish(question, i + 1) ?? []);
  if (problems.length > 0) {
    const unnamed = problems.length - PROBLEMS_NAMED;
    const told = [...problems.slice(0, PROBLEMS_NAMED), ...(unnamed > 0 ? [`+${unnamed} more`] : [])];
    const message = `Cannot publish: ${problems.length} question(s) incomplete. ${told.join(' • ')}`;
    throw codedError('EXAM_INCOMPLETE', message, {
      count: problems.length,
      named: listGaps(questions).slice(0, PROBLEMS_NAMED),
    });
  }
  if (sumOfMarks(questions) <= 0)
    throw codedError('EXAM_EMPTY', 'Add at least one question before publishing');
}

/** For the screens, which say the same in the user's language. */
const listGaps = (questions: QuestionContent[]) =>
  questions.map((question, i) => ({ place: i + 1, gap: findGap(question) })).filter(({ gap }) => gap);
