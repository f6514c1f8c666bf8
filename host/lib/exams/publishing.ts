import { type QuestionContent, sumOfMarks } from '../../../common/questions.ts';
import { checkQuestionForPublish } from '../questions/checks.ts';

const PROBLEMS_NAMED = 3;

/** Takes the questions in their order. */
export function assertPublishable(questions: QuestionContent[]) {
  const problems = questions.flatMap((question, i) => checkQuestionForPublish(question, i + 1) ?? []);
  if (problems.length > 0) {
    const unnamed = problems.length - PROBLEMS_NAMED;
    const told = [...problems.slice(0, PROBLEMS_NAMED), ...(unnamed > 0 ? [`+${unnamed} more`] : [])];
    throw new Error(`Cannot publish: ${problems.length} question(s) incomplete. ${told.join(' • ')}`);
  }
  if (sumOfMarks(questions) <= 0) throw new Error('Add at least one question before publishing');
}
