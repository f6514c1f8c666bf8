import { round2 } from '../../../common/money.ts';
import { scoreWith } from '../../../common/papers.ts';
import { isAnswerCorrect, sumOfMarks } from '../../../common/questions.ts';
import type { ExamAttempt, ExamQuestion } from '../../../db/schema/index.ts';
import { refused } from '../reasons.ts';

type Paper = Pick<ExamAttempt, 'score' | 'totalMarks' | 'answers' | 'manualGrades' | 'needsManualGrading'>;
type Grades = Record<string, number>;

const isEssay = (question?: ExamQuestion) => question?.questionType === 'essay';

const lacksGrades = (questions: ExamQuestion[], grades: Grades | null) =>
  questions.some(question => isEssay(question) && grades?.[question.id] == null);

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
  return { score, manualGrades, needsManualGrading: lacksGrades(questions, manualGrades) };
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
  const { [before.id]: grade = 0, ...otherGrades } = paper.manualGrades ?? {};
  const manualGrades = isEssay(before) ? otherGrades : paper.manualGrades;
  const needsManualGrading =
    (isEssay(after) || paper.needsManualGrading) && lacksGrades(questions, manualGrades);

  const marks = marksOnPaper(paper, before, sumOfMarks(questions) + before.marks - (after?.marks ?? 0));
  const earnedBy = (question: ExamQuestion) => {
    if (isEssay(question)) return grade;
    return isAnswerCorrect(question, paper.answers[question.id]) ? marks : 0;
  };
  let { score } = paper;
  if (score !== null) {
    const changed = round2(score - earnedBy(before) + (after ? earnedBy(after) : 0));
    score = Math.min(Math.max(0, changed), Math.max(paper.totalMarks, score));
  } else if (!needsManualGrading) score = scoreWith(manualGrades, paper, questions);
  return { score, manualGrades, needsManualGrading };
}

/** What a question carried on the day of the paper is not stored. In an exam that has grown since, it is its share. */
const marksOnPaper = ({ totalMarks }: Paper, { marks }: ExamQuestion, examTotal: number) =>
  Math.min(marks, Math.round((marks * totalMarks) / examTotal) || 0);
