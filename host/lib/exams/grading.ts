import { round2 } from '../../../common/money.ts';
import {
  type EssayMarks,
  isEssay,
  isHandedIn,
  type MarkedQuestion,
  markPaper,
  questionsOnPaper,
} from '../../../common/papers.ts';
import type { ExamAttempt, ExamQuestion } from '../../../db/schema/index.ts';
import { refused } from '../reasons.ts';

type Paper = Pick<ExamAttempt, 'startedAt' | 'status' | 'score' | 'answers' | 'needsManualGrading'>;
type Grades = ExamAttempt['manualGrades'];

/** The result to store for a paper, by the exam's current questions and these marks for its essays. */
export function outcomeOf(paper: Paper, questions: MarkedQuestion[], manualGrades: Grades) {
  const marked = markPaper(paper, questionsOnPaper(paper, questions), manualGrades);
  // The portal marks papers when they are handed in. Others get a score once a teacher has marked their essays.
  if (isHandedIn(paper) || manualGrades) return { ...marked, manualGrades };
  const { score, needsManualGrading } = paper;
  return { score, totalMarks: marked.totalMarks, needsManualGrading, manualGrades };
}

/** `questions` are those on the paper. */
export function readGrades(questions: ExamQuestion[], given: EssayMarks): Record<string, number> {
  const grades = Object.entries(given).map(([id, typed]) => {
    const essay = questions.find(question => question.id === id);
    const marks = Number(typed);
    if (!essay || !isEssay(essay))
      throw refused('changed_meanwhile', `Question ${id} is not an essay on this exam`);
    if (!Number.isFinite(marks) || marks < 0)
      throw refused('invalid_value', 'Essay marks must be a non-negative number');
    if (marks > essay.marks)
      throw refused('marks_above_most', `Essay marks cannot exceed the question's max (${essay.marks})`, {
        most: essay.marks,
      });
    return [id, marks];
  });
  return Object.fromEntries(grades);
}

/** If a question's marks change, its essay marks change in proportion. */
export function keepShares(grades: Grades, former: MarkedQuestion[], questions: MarkedQuestion[]): Grades {
  if (!grades) return grades;
  const kept = questions.flatMap(({ id, marks: most }) => {
    const given = grades[id];
    const formerMost = former.find(question => question.id === id)?.marks ?? most;
    // A mark out of 0 has no proportion.
    return given == null || formerMost === 0 ? [] : [[id, round2((given * most) / formerMost)]];
  });
  return Object.fromEntries(kept);
}
