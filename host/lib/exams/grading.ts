import { round2 } from '../../../common/money.ts';
import { isAnswerCorrect, sumOfMarks } from '../../../common/questions.ts';
import type { ExamAttempt, ExamQuestion } from '../../../db/schema/index.ts';
import { refused } from '../reasons.ts';

/** Marks an attempt anew by the questions as they are now. `grades` replace all earlier ones. */
export function gradeAttempt(
  questions: ExamQuestion[],
  answers: ExamAttempt['answers'],
  grades: Record<string, number>,
) {
  const essays = questions.filter(question => question.questionType === 'essay');
  const manualGrades: Record<string, number> = {};
  let score = sumOfMarks(questions.filter(question => isAnswerCorrect(question, answers[question.id])));

  for (const [id, given] of Object.entries(grades)) {
    const essay = essays.find(question => question.id === id);
    const marks = Number(given);
    if (!essay) throw refused('changed_meanwhile', `Question ${id} is not an essay on this exam`);
    if (!Number.isFinite(marks) || marks < 0)
      throw refused('invalid_value', 'Essay marks must be a non-negative number');
    if (marks > essay.marks)
      throw refused('marks_above_most', `Essay marks cannot exceed the question's max (${essay.marks})`, {
        most: essay.marks,
      });
    manualGrades[id] = marks;
    score += marks;
  }
  const needsManualGrading = essays.some(({ id }) => !(id in manualGrades));
  return { score: round2(score), manualGrades, needsManualGrading };
}
