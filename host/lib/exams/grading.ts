import { round2 } from '../../../common/money.ts';
import { isOnPaper, scoreWith, sumOfGrades } from '../../../common/papers.ts';
import { isAnswerCorrect, sumOfMarks } from '../../../common/questions.ts';
import type { ExamAttempt, ExamQuestion } from '../../../db/schema/index.ts';
import { refused } from '../reasons.ts';

type Paper = Pick<
  ExamAttempt,
  'submittedAt' | 'score' | 'totalMarks' | 'answers' | 'manualGrades' | 'needsManualGrading'
>;
type Grades = Record<string, number>;

const isEssay = (question?: ExamQuestion) => question?.questionType === 'essay';

const essaysOf = (paper: Paper, questions: ExamQuestion[]) =>
  questions.filter(question => isEssay(question) && isOnPaper(paper, question));

const lacksGrades = (paper: Paper, questions: ExamQuestion[], grades: Grades | null) =>
  essaysOf(paper, questions).some(({ id }) => grades?.[id] == null);

/** Marks the essays of a paper. `grades` replace all earlier ones. */
export function gradeEssays(paper: Paper, questions: ExamQuestion[], grades: Grades) {
  const manualGrades: Grades = {};
  for (const [id, given] of Object.entries(grades)) {
    const essay = questions.find(question => question.id === id);
    const marks = Number(given);
    if (!essay || !isEssay(essay))
      throw refused('changed_meanwhile', `Question ${id} is not an essay on this exam`);
    if (!Number.isFinite(marks) || marks < 0)
      throw refused('invalid_value', 'Essay marks must be a non-negative number');
    if (marks > essay.marks)
      throw refused('marks_above_most', `Essay marks cannot exceed the question's max (${essay.marks})`, {
        most: essay.marks,
      });
    manualGrades[id] = marks;
  }
  const score = scoreWith(manualGrades, paper, questions);
  // An essay may carry more by now than on the day of the paper. A score that is too high can still be lowered.
  if (score > Math.max(paper.totalMarks, scoreWith(paper.manualGrades, paper, questions)))
    throw refused('marks_above_paper', `The paper cannot exceed its total (${paper.totalMarks})`, {
      most: paper.totalMarks,
    });
  return { score, manualGrades, needsManualGrading: lacksGrades(paper, questions, manualGrades) };
}

/** Whether papers are marked otherwise since. What a deleted question gave by its key stays with its students. */
export function hasOtherKey(before: ExamQuestion, after?: ExamQuestion) {
  if (!after) return isEssay(before);
  const keyOf = ({ questionType, correctAnswer, acceptableAnswers }: ExamQuestion) =>
    JSON.stringify([questionType, ...(questionType === 'essay' ? [] : [correctAnswer, acceptableAnswers])]);
  return keyOf(before) !== keyOf(after);
}

/** A paper once one question has another key, or an essay was deleted. `questions` are those that there are now. */
export function markAnew(
  paper: Paper,
  questions: ExamQuestion[],
  before: ExamQuestion,
  after?: ExamQuestion,
) {
  const { [before.id]: _, ...otherGrades } = paper.manualGrades ?? {};
  const manualGrades = isEssay(before) ? otherGrades : paper.manualGrades;
  const needsManualGrading =
    (isEssay(after) || paper.needsManualGrading) && lacksGrades(paper, questions, manualGrades);

  const formerQuestions = [...questions.filter(({ id }) => id !== before.id), before];
  const marksOf = (question: ExamQuestion) => marksOnPaper(paper, question, formerQuestions);
  const earnedBy = (question?: ExamQuestion) =>
    question && isAnswerCorrect(question, paper.answers[question.id]) ? marksOf(before) : 0;
  let { score } = paper;
  if (score !== null) {
    // Apart from the essays, whose marks a paper may have or wait for: either way it comes to the same.
    const rest = score - sumOfGrades(paper.manualGrades);
    const essays = essaysOf(paper, questions);
    const room = essays.reduce((left, essay) => left - marksOf(essay), paper.totalMarks);
    const changed = Math.min(rest - earnedBy(before) + earnedBy(after), Math.max(rest, room));
    score = round2(Math.max(0, changed) + sumOfGrades(manualGrades));
  } else if (!needsManualGrading) score = scoreWith(manualGrades, paper, questions);
  return { score, manualGrades, needsManualGrading };
}

/**
 * What a question carried on the day of the paper is not stored. In an exam that has grown since, it is what the others
 * leave of the paper's total, or if they have grown too, its share.
 */
function marksOnPaper(paper: Paper, { id, marks }: ExamQuestion, questions: ExamQuestion[]) {
  const { totalMarks } = paper;
  const others = sumOfMarks(questions.filter(question => question.id !== id && isOnPaper(paper, question)));
  const share = Math.round((marks * totalMarks) / (others + marks)) || 0;
  return Math.min(marks, others < totalMarks ? totalMarks - others : share);
}
