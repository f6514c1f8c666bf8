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

/** What is stored of a paper by its exam as it stands, with these marks for its essays. */
export function outcomeOf(paper: Paper, questions: MarkedQuestion[], manualGrades: Grades) {
  const { score, totalMarks, needsManualGrading } = paper;
  const own = questionsOnPaper(paper, questions);
  if (own.length === 0) return { score, totalMarks, needsManualGrading, manualGrades: paper.manualGrades };
  const marked = markPaper(paper, own, manualGrades);
  // The portal marks a paper on handing in. One that was left lying is marked once a teacher has done so.
  const isUnmarked = !isHandedIn(paper) && !manualGrades;
  return isUnmarked
    ? { score, totalMarks: marked.totalMarks, needsManualGrading, manualGrades }
    : { ...marked, manualGrades };
}

/**
 * A teacher's marks for the essays of a paper, in place of all earlier ones. Those of a question that is no essay for
 * now stay: its kind may be put back.
 */
export function readGrades(
  paper: Paper,
  questions: ExamQuestion[],
  given: EssayMarks,
  papers: Pick<Paper, 'manualGrades'>[],
): Grades {
  const own = questionsOnPaper(paper, questions);
  const isAsleep = (id: string) => own.some(question => question.id === id && !isEssay(question));
  const asleep = Object.entries(paper.manualGrades ?? {}).filter(([id]) => isAsleep(id));
  const grades = Object.entries(given).map(([id, typed]) => {
    const marks = readMarks(own, id, Number(typed));
    // What looks alike is the same mark: the 3.33 that another paper shows may be a third of 10.
    const known = papers.flatMap(({ manualGrades }) => manualGrades?.[id] ?? []);
    return [id, known.includes(marks) ? marks : (known.find(other => round2(other) === marks) ?? marks)];
  });
  return Object.fromEntries([...asleep, ...grades]);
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

/** Marks keep their share of what the question carries, and stay unrounded, or going back would lose some. */
export function keepShares(grades: Grades, former: MarkedQuestion[], questions: MarkedQuestion[]): Grades {
  if (!grades) return grades;
  const kept = questions.flatMap(({ id, marks: most }) => {
    const given = grades[id];
    const formerMost = former.find(question => question.id === id)?.marks ?? most;
    // Of a question that carried nothing, a mark says nothing.
    if (given == null || formerMost === 0) return [];
    const marks = formerMost === most ? given : (given * most) / formerMost;
    return [[id, Math.min(marks, most)]];
  });
  return Object.fromEntries(kept);
}
