import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { type QuestionInput, sumOfMarks } from '../../common/questions.ts';
import { schema } from '../../db/client.ts';
import { createRandom } from '../../local/sample/random.ts';
import { startCentre } from '../../tests/support/centre.ts';

const { api, make, query } = await startCentre();
const { chance, int, pick } = createRandom('papers');

type Kind = QuestionInput['questionType'];
interface Question {
  id: string;
  kind: Kind;
  key: string;
  marks: number;
}
/** `shares`: the part of each essay's marks that the answer deserves. */
interface Paper {
  id: string;
  studentId: string;
  ids: string[];
  answers: Record<string, string>;
  shares: Record<string, number>;
  isRunning: boolean;
}

const ANSWERS = { mcq: ['a', 'b'], true_false: ['t', 'f'], fill_blank: ['a', 'f'], essay: ['a'] };
const contentOf = (kind: Kind, key: string) => ({
  questionType: kind,
  options: kind === 'mcq' ? ['a', 'b'].map(option => ({ key: option, text: option, textAr: null })) : null,
  correctAnswer: key,
  acceptableAnswers: kind === 'fill_blank' ? ['b'] : null,
});

test('equal papers are equal and marked by their exam as it stands, whatever is done to it between two markings', async () => {
  const { id: groupId } = await make.group();
  const exam = { groupId, openAt: '2026-03-01T09:00Z', closeAt: '2026-03-02T09:00Z' };
  const { id: examId } = await api.exams.create({ titleAr: 'امتحان', ...exam });
  const questions: Question[] = [];
  const pairs: [Paper, Paper][] = [];

  async function add() {
    const kind = pick(['mcq', 'true_false', 'fill_blank', 'essay'] as const);
    const question = { kind, key: pick(ANSWERS[kind]), marks: int(1, 12) };
    const { id } = await api.exams.addQuestion(examId, {
      ...contentOf(kind, question.key),
      marks: question.marks,
    });
    questions.push({ id, ...question });
  }

  /** Two students take the exam as it is now, and give the same answers. */
  async function sit(status: 'submitted' | 'in_progress' | 'abandoned' = 'submitted') {
    const answers = Object.fromEntries(questions.map(({ id }) => [id, pick(['a', 'b', ' T', 'F '])]));
    const sitting = async (): Promise<Paper> => {
      const { id: studentId } = await make.student();
      const paper = { examId, studentId, sessionToken: randomUUID(), totalMarks: 0, status, answers };
      const { id } = await make.row(schema.examAttempts, { ...paper, needsManualGrading: true });
      const ids = questions.map(question => question.id);
      return { id, studentId, ids, answers, shares: {}, isRunning: status !== 'submitted' };
    };
    pairs.push([await sitting(), await sitting()]);
    await change(pick(questions), { marks: 100 + pairs.length });
  }

  async function change(question: Question, changes: Partial<Question>) {
    Object.assign(question, changes);
    const { kind, key, marks } = question;
    await api.exams.updateQuestion(question.id, { ...contentOf(kind, key), marks });
  }

  async function remove() {
    const [removed] = questions.splice(int(0, questions.length - 1), 1);
    if (removed) await api.exams.deleteQuestion(removed.id);
  }

  /** Distributes a new total: 30 marks for four questions are 7, 7, 8, 8. */
  async function spread() {
    const total = sumOfMarks(questions) + int(1, 9);
    await api.exams.update(examId, { totalMarks: total });
    const base = Math.floor(total / questions.length);
    for (const [i, question] of questions.entries())
      question.marks = i < questions.length - (total % questions.length) ? base : base + 1;
  }

  /** Equal essays get the same share of their question's marks, whenever they are marked. */
  async function mark(paper: Paper) {
    paper.isRunning = false;
    paper.shares = {};
    const essays = questions.filter(({ id, kind }) => kind === 'essay' && paper.ids.includes(id));
    for (const { id } of essays) paper.shares[id] = (id.charCodeAt(0) % 3) / 2;
    await api.exams.gradeEssays(
      paper.id,
      Object.fromEntries(essays.map(({ id, marks }) => [id, marks * (paper.shares[id] ?? 0)])),
    );
  }

  /** The portal marks the paper by the questions as they were before a change. */
  async function finish(paper: Paper) {
    if (!paper.isRunning) return;
    paper.isRunning = false;
    const handedIn = `status = 'submitted', submitted_at = now(), score = 0, needs_manual_grading = true`;
    const question = pick(questions);
    await change(question, { marks: question.marks + 1 });
    await query(`update exam_attempts set ${handedIn} where id = $1`, [paper.id]);
  }

  function reckon({ ids, answers, shares, isRunning }: Paper) {
    const own = questions.filter(({ id }) => ids.includes(id));
    const total = own.reduce((sum, { marks }) => sum + marks, 0);
    if (isRunning) return `null/${total}`;
    const earned = own.map(({ id, kind, key, marks }) => {
      if (kind === 'essay') return marks * (shares[id] ?? 0);
      const answer = answers[id]?.trim().toLowerCase();
      return answer === key || (kind === 'fill_blank' && answer === 'b') ? marks : 0;
    });
    const waits = own.some(({ id, kind }) => kind === 'essay' && shares[id] === undefined);
    return `${earned.reduce((sum, marks) => sum + marks, 0)}/${total}${waits ? ' waits' : ''}`;
  }

  const told = (row: { score: number | null; totalMarks: number; needsManualGrading: boolean }) =>
    `${row.score}/${row.totalMarks}${row.needsManualGrading && row.score !== null ? ' waits' : ''}`;

  async function compare(step: string) {
    const listed = new Map((await api.exams.listAttempts(examId)).map(row => [row.id, told(row)]));
    for (const paper of pairs.flat()) expect(listed.get(paper.id), step).toBe(reckon(paper));
  }

  for (let i = 0; i < 6; i++) await add();
  await sit();
  await sit('in_progress');
  await sit('abandoned');
  for (let step = 1; step <= 200; step++) {
    const question = pick(questions);
    const kind = pick(['mcq', 'true_false', 'fill_blank', 'essay'] as const);
    const act = pick([
      () => change(question, { key: pick(ANSWERS[question.kind]) }),
      () => change(question, { kind, key: pick(ANSWERS[kind]) }),
      () => change(question, { marks: int(1, 12) }),
      () => mark((pairs[chance(0.5) ? 0 : pairs.length - 1] as [Paper, Paper])[int(0, 1)] as Paper),
      () => finish(pick(pairs.flat())),
      spread,
      questions.length > 4 ? remove : add,
      step % 40 === 0 ? sit : add,
    ]);
    await act();
    await compare(`step ${step}`);
  }

  await sit();
  const markable = pairs.filter(([{ ids }]) => questions.some(({ id }) => ids.includes(id)));
  for (const pair of markable) {
    for (const paper of pair) await mark(paper);
    const seen = await Promise.all(
      pair.map(async ({ id, studentId }) => {
        const [profile] = await api.exams.listForStudent(studentId);
        return [profile, await api.exams.getAttempt(id)].map(row => row && told(row));
      }),
    );
    expect(seen[0]).toEqual(seen[1]);
    expect(new Set(seen.flat())).toEqual(new Set([reckon(pair[0])]));
  }
});
