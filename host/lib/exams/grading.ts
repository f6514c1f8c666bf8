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

export type Paper = Pick<
  ExamAttempt,
  'startedAt' | 'status' | 'score' | 'totalMarks' | 'answers' | 'manualGrades' | 'needsManualGrading'
>;
type Grades = ExamAttempt['manualGrades'];

/** The result to store for a paper, by the exam's current questions and these marks for its essays. */
export function outcomeOf(paper: Paper, questions: MarkedQuestion[], manualGrades: Grades) {
  const { score, totalMarks, needsManualGrading } = paper;
  const own = questionsOnPaper(paper, questions);
  if (own.length === 0) return { score, totalMarks, needsManualGrading, manualGrades: paper.manualGrades };
  const marked = markPaper(paper, own, manualGrades);
  // The portal marks papers when they are handed in. Others get a score once a teacher has marked their essays.
  const isUnmarked = !isHandedIn(paper) && !manualGrades;
  return isUnmarked
    ? { score, totalMarks: marked.totalMarks, needsManualGrading, manualGrades }
    : { ...marked, manualGrades };
}

/**
 * Replaces all earlier marks for the paper's essays. A question that was an essay before keeps its marks, since its
 * type may be changed back.
 */
export function readGrades(
  paper: Paper,
  questions: ExamQuestion[],
  given: EssayMarks,
  papers: Pick<Paper, 'manualGrades'>[],
): Grades {
  const own = questionsOnPaper(paper, questions);
  const wasEssay = (id: string) => own.some(question => question.id === id && !isEssay(question));
  const kept = Object.entries(paper.manualGrades ?? {}).filter(([id]) => wasEssay(id));
  const grades = Object.entries(given).map(([id, typed]) => {
    const marks = readMarks(own, id, Number(typed));
    // Screens show rounded marks: a typed 3.33 means the third of 10 that another paper has.
    const known = papers.flatMap(({ manualGrades }) => manualGrades?.[id] ?? []);
    return [id, known.includes(marks) ? marks : (known.find(other => round2(other) === marks) ?? marks)];
  });
  return Object.fromEntries([...kept, ...grades]);
}

function readMarks(questions: ExamQuestion[], id: string, marks: number) {
  const essay = questions.find(question => question.id === id);
  if (!essay || !isEssay(essay))
    throw refused('changed_meanwhile', `Question ${id} is not an essay on this exam`);
  if (!Number.isFinite(marks) || marks < 0)
    throw refused('invalid_value', 'Essay marks must be a non-negative number');
  if (marks > essay.marks)
    throw refused('marks_above_most', `Essay marks cannot exceed the question's max (${essay.marks})`, {
      most: essay.marks,
    });
  return marks;
}

/** If a question's marks change, its essay marks change in proportion. Unrounded, they can be changed back exactly. */
export function keepShares(grades: Grades, former: MarkedQuestion[], questions: MarkedQuestion[]): Grades {
  if (!grades) return grades;
  const kept = questions.flatMap(({ id, marks: most }) => {
    const given = grades[id];
    const formerMost = former.find(question => question.id === id)?.marks ?? most;
    // A mark out of 0 has no proportion.
    if (given == null || formerMost === 0) return [];
    const marks = formerMost === most ? given : (given * most) / formerMost;
    return [[id, Math.min(marks, most)]];
  });
  return Object.fromEntries(kept);
}
