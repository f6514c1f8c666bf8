import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import type { QuestionInput } from '../../common/questions.ts';
import { schema } from '../../db/client.ts';
import { BETA, startCentre } from '../../tests/support/centre.ts';

const { ground, api, make, query, hostOf } = await startCentre();

const WINDOW = { openAt: '2026-03-01T09:00:00Z', closeAt: '2026-03-15T21:00:00Z' };
const essay = (questionText: string, marks = 1): QuestionInput => ({
  questionType: 'essay',
  questionText,
  marks,
});
const options = (...texts: string[]) =>
  texts.map((text, i) => ({ key: 'abcd'.charAt(i), text, textAr: null }));
const refusal = (call: Promise<unknown>) =>
  call.then(
    () => 'accepted',
    error => error.message,
  );

async function examOf(questions: QuestionInput[], scope = {}) {
  const { id } = await api.exams.create({ titleAr: 'امتحان', ...WINDOW, ...scope });
  const ids: string[] = [];
  for (const question of questions) ids.push((await api.exams.addQuestion(id, question)).id);
  return { id, ids: ids as [string, string, string, string] };
}

const questionsOf = async (id: string) => (await api.exams.get(id))?.questions ?? [];
const orderOf = async (id: string) =>
  (await questionsOf(id)).map(({ position, questionText }) => `${position}${questionText}`).join(' ');

async function attempt(examId: string, values: Partial<typeof schema.examAttempts.$inferInsert>) {
  const studentId = (await make.student()).id;
  return make.row(schema.examAttempts, {
    examId,
    studentId,
    sessionToken: randomUUID(),
    totalMarks: 10,
    ...values,
  });
}

test('an exam needs a title, a window and a scope of its own centre', async () => {
  const exam = await api.exams.create({ title: ' ', titleAr: ' شهر مارس ', durationMinutes: 0, ...WINDOW });
  expect(exam).toMatchObject({
    title: null,
    titleAr: 'شهر مارس',
    durationMinutes: 60,
    navigationMode: 'free',
  });
  expect(exam.slug).toMatch(/^ex_[a-hjkmnp-z2-9]{8}$/);

  const foreign = await make.subject({ tenantId: BETA });
  for (const [patch, message] of [
    [{ titleAr: '' }, 'Exam title is required (English or Arabic)'],
    [{ openAt: '' }, 'Open and close dates are required'],
    [{ closeAt: WINDOW.openAt }, 'Close date must be after open date'],
    [{ subjectId: foreign.id }, expect.stringMatching(/^Subject /)],
  ]) {
    expect(await refusal(api.exams.update(exam.id, patch))).toEqual(message);
  }
});

test.each([
  [30, [7, 7, 8, 8]],
  [3, [0, 1, 1, 1]],
  [8, [2, 2, 2, 2]],
  [-4, [1, 1, 1, 1]],
])('a total of %i over four questions is %j', async (totalMarks, marks) => {
  const { id } = await examOf([...'ABCD'].map(text => essay(text)));
  const saved = await api.exams.update(id, { totalMarks });
  expect((await questionsOf(id)).map(question => question.marks)).toEqual(marks);
  expect(saved.totalMarks).toBe(marks.reduce((a, b) => a + b));
});

test('publishing names incomplete questions by the place the teacher sees', async () => {
  const { id, ids } = await examOf([
    essay('gone'),
    { questionType: 'mcq', questionText: 'A', options: options('1', '2', ''), correctAnswer: 'c' },
    { questionType: 'true_false', questionText: 'B' },
    { questionType: 'fill_blank', questionText: 'C' },
    essay(''),
  ]);
  await api.exams.deleteQuestion(ids[0]);
  expect(await refusal(api.exams.publish(id))).toBe(
    'Cannot publish: 4 question(s) incomplete. Q1: correct answer must match an option • ' +
      'Q2: true/false answer not set • Q3: fill-blank needs a correct answer • +1 more',
  );
  expect(await refusal(api.exams.publish((await examOf([])).id))).toMatch('Add at least one question');
  const complete = await examOf([essay('A', 5)]);
  expect(await api.exams.publish(complete.id)).toMatchObject({ status: 'published', totalMarks: 5 });
});

test('positions survive copies, leftovers of a broken move and several people at once', async () => {
  const { id, ids } = await examOf([...'ABC'].map(text => essay(text)));
  await api.exams.duplicateQuestion(ids[0]);
  expect(await orderOf(id)).toBe('1A 2A 3B 4C');

  await query('update exam_questions set position = 10000 where id = $1', [ids[1]]);
  await api.exams.reorderQuestions(id, [ids[2], randomUUID(), ids[1]]);
  expect(await orderOf(id)).toBe('1C 2B 3A 4A');

  await Promise.all([
    ...[...'DEF'].map(text => api.exams.addQuestion(id, essay(text))),
    api.exams.duplicateQuestion(ids[1]),
    api.exams.reorderQuestions(id, ids),
    api.exams.updateQuestion(ids[0], { marks: 3 }),
  ]);
  expect(await query('select total_marks from exams where id = $1', [id])).toEqual([{ total_marks: 10 }]);
  expect((await questionsOf(id)).map(question => question.position)).toEqual([1, 2, 3, 4, 5, 6, 7, 8]);
});

test("a copy's total is repaired on reading, which is no change of it", async () => {
  const copy = await api.exams.duplicate((await examOf([essay('A', 4)])).id);
  expect(copy).toMatchObject({ title: null, titleAr: 'امتحان (نسخة)', totalMarks: 0 });
  await api.exams.get(copy.id);
  const listed = (await api.exams.list({ status: 'draft' })).find(({ id }) => id === copy.id);
  expect(listed).toMatchObject({
    totalMarks: 4,
    updatedAt: copy.updatedAt,
    questionCount: 1,
    attemptCount: 0,
  });
});

test('a bank is filled and pulled from whole or not at all, and its image stays while a copy shows it', async () => {
  const bank = await api.questionBanks.create({ nameAr: 'بنك' });
  const twice = { questionType: 'mcq' as const, options: [...options('1'), ...options('2')] };
  expect(await refusal(api.bankQuestions.bulkCreate(bank.id, [essay('A'), twice]))).toMatch('must be unique');
  const { ids } = await api.bankQuestions.bulkCreate(bank.id, [essay('A', 2), essay('B'), essay('')]);
  const [a, b] = ids as [string, string];
  await api.bankQuestions.update(b, { tags: ['easy'] });
  await api.bankQuestions.duplicate(b);
  await api.bankQuestions.reorder(bank.id, [b, a]);
  expect((await api.bankQuestions.list(bank.id)).map(row => `${row.questionText}${row.tags}`)).toEqual([
    'Beasy',
    'A',
    'Beasy',
    'null',
  ]);
  const image = { fileName: 'a.png', contentType: 'image/png', bytes: new Uint8Array([1]) };
  await api.storage.uploadQuestionImage({ source: 'bank', questionId: a, ...image });

  const exam = await examOf([essay('X')]);
  expect(await refusal(api.exams.addQuestionsFromBank(exam.id, ids))).toBe(
    'Question 3: Question text is required',
  );
  expect(await api.exams.addQuestionsFromBank(exam.id, [b, a])).toEqual({ inserted: 2 });
  expect(await orderOf(exam.id)).toBe('1X 2B 3A');

  await api.questionBanks.delete(bank.id);
  const copy = await api.exams.duplicate(exam.id);
  await api.exams.delete(exam.id);
  expect(ground.storage.objects).toHaveLength(1);
  await api.exams.delete(copy.id);
  expect(ground.storage.objects).toEqual([]);
});

test('grading marks what the portal left unmarked, replaces earlier grades and keeps the token to itself', async () => {
  const { id, ids } = await examOf([
    { questionType: 'mcq', options: options('1', '2'), correctAnswer: 'b' },
    {
      questionType: 'fill_blank',
      correctAnswer: '\u200Fx',
      acceptableAnswers: ['cell wall\u200F'],
      marks: 2,
    },
    essay('A', 5),
    essay('B', 2),
  ]);
  const [mcq, fill, first, second] = ids;
  expect((await questionsOf(id))[1]).toMatchObject({ correctAnswer: 'x', acceptableAnswers: ['cell wall'] });
  const sat = await attempt(id, {
    answers: { [mcq]: 'B', [fill]: '\u202A Cell  Wall' },
    status: 'submitted',
  });
  const grade = (grades: Record<string, number>) => api.exams.gradeEssays(sat.id, grades);

  const graded = await grade({ [first]: 2.5, [second]: 0 });
  expect(graded).toMatchObject({ score: 5.5, needsManualGrading: false });
  expect(JSON.stringify([graded, await api.exams.getAttempt(sat.id)])).not.toContain(sat.sessionToken);
  expect(await grade({ [second]: 1 })).toMatchObject({ score: 4, needsManualGrading: true });
  expect(await refusal(grade({ [first]: 5.5 }))).toBe("Essay marks cannot exceed the question's max (5)");
  expect(await refusal(grade({ [first]: -1 }))).toBe('Essay marks must be a non-negative number');
  expect(await refusal(grade({ [mcq]: 1 }))).toMatch('is not an essay on this exam');
});

/** Two papers of 10 with the answers "b" and "t", as the portal marked them. Their essays earn `grades`. */
async function equalPapers() {
  const groupId = (await make.group()).id;
  const questions = [
    { questionType: 'mcq', options: options('1', '2'), correctAnswer: 'b', marks: 3 } as const,
    { questionType: 'true_false', correctAnswer: 't' } as const,
    essay('A', 4),
    essay('B', 2),
  ];
  const { id: examId, ids } = await examOf(questions, { groupId });
  const [mcq, claim, a, b] = ids;
  const handIn = () =>
    attempt(examId, {
      answers: { [mcq]: 'b', [claim]: 't' },
      status: 'submitted',
      submittedAt: new Date(),
      score: 4,
      needsManualGrading: true,
    });
  const [early, late] = [(await handIn()).id, (await handIn()).id];
  const outcomes = async () =>
    (await api.exams.listAttempts(examId)).map(
      row => `${row.score}/${row.totalMarks}${row.needsManualGrading ? ' waits' : ''}`,
    );
  return { examId, groupId, mcq, claim, a, b, early, late, outcomes, grades: { [a]: 3, [b]: 2 } };
}

test('a corrected answer reaches papers that the portal then marks by the old one, whatever changes the exam next', async () => {
  const bank = await api.questionBanks.create({ name: 'Bank' });
  const { id: inBank } = await api.bankQuestions.create(bank.id, essay('C'));
  for (const change of [
    (id: string) => api.exams.update(id, { titleAr: 'امتحان مارس' }),
    (id: string) => api.exams.close(id),
    (id: string) => api.exams.addQuestion(id, essay('C')),
    (id: string) => api.exams.addQuestionsFromBank(id, [inBank]),
  ]) {
    const { examId, mcq, early, late, outcomes } = await equalPapers();
    await api.exams.updateQuestion(mcq, { correctAnswer: 'a' });
    const handedIn = `score = 4, submitted_at = now()`;
    await query(`update exam_attempts set ${handedIn} where id in ($1, $2)`, [early, late]);
    const before = await api.exams.get(examId);
    await change(examId);
    expect((await api.exams.get(examId))?.updatedAt).not.toEqual(before?.updatedAt);
    expect(await outcomes()).toEqual(['1/10 waits', '1/10 waits']);
  }
});

test('essays that show the same mark keep the same share of their question', async () => {
  const { a, b, early, late, outcomes } = await equalPapers();
  await api.exams.updateQuestion(a, { marks: 3 });
  await api.exams.gradeEssays(early, { [a]: 1, [b]: 0 });
  await api.exams.updateQuestion(a, { marks: 10 });
  await api.exams.gradeEssays(late, { [a]: 3.33, [b]: 0 });
  expect(await outcomes()).toEqual(['7.33/16', '7.33/16']);
  await api.exams.updateQuestion(a, { marks: 30 });
  expect(await outcomes()).toEqual(['13.99/36', '13.99/36']);
});

test('once papers exist, every question keeps a mark, and marks only change if the user knows their number', async () => {
  const { examId, mcq, outcomes } = await equalPapers();
  expect(await refusal(api.exams.update(examId, { totalMarks: 3 }))).toMatch('carries a mark');
  const unseen = 'Papers have been handed in meanwhile';
  expect(await refusal(api.exams.update(examId, { totalMarks: 8 }, { papers: 1 }))).toBe(unseen);
  expect(await refusal(api.exams.updateQuestion(mcq, { marks: 4 }, { papers: 1 }))).toBe(unseen);
  expect(await refusal(api.exams.deleteQuestion(mcq, { papers: 1 }))).toBe(unseen);
  expect(await outcomes()).toEqual(['4/10 waits', '4/10 waits']);
  await api.exams.updateQuestion(mcq, { questionText: 'Which?' }, { papers: 0 });
  await api.exams.deleteQuestion(mcq, { papers: 2 });
  expect(await outcomes()).toEqual(['1/7 waits', '1/7 waits']);
});

test('a changed option doesn’t overwrite colleagues’ changes of the others', async () => {
  const [first] = (
    await examOf([{ questionType: 'mcq', options: options('one', 'two', 'three'), correctAnswer: 'b' }])
  ).ids;
  const typed = (key: string, text: string) => ({ key, text, textAr: null });
  const typedOptions = [typed('d', 'four'), typed('a', ''), typed('b', '2')];
  const { options: stored, correctAnswer } = await api.exams.updateQuestion(first, { typedOptions });
  expect(stored).toEqual([typed('b', '2'), typed('c', 'three'), typed('d', 'four')]);
  expect(correctAnswer).toBe('b');
});

test('a paper that changed since it was read is neither marked nor cleared', async () => {
  const { a, b, early, late, grades } = await equalPapers();
  const seen = { status: 'submitted', manualGrades: null, totalMarks: 10 } as const;
  const changed = 'The attempt was changed meanwhile';
  await api.exams.gradeEssays(early, grades, seen);
  expect(await refusal(api.exams.gradeEssays(early, { [a]: 0, [b]: 1 }, seen))).toBe(changed);
  await api.exams.gradeEssays(early, grades, seen); // sent again, because the answer was lost
  expect(await refusal(api.exams.resetAttempt(early, { status: 'submitted', score: 4 }))).toBe(changed);
  await api.exams.resetAttempt(early, { status: 'submitted', score: 9 });
  expect(await api.exams.getAttempt(early)).toBeNull();

  // If the question's marks have changed since the teacher looked, the typed marks mean something else.
  await api.exams.updateQuestion(a, { marks: 10 });
  expect(await refusal(api.exams.gradeEssays(late, { [a]: 4, [b]: 2 }, seen))).toBe(changed);
});

test('a paper without answers can be read and marked', async () => {
  const { mcq, grades, early } = await equalPapers();
  await query(`update exam_attempts set answers = 'null', manual_grades = 'null', score = 0 where id = $1`, [
    early,
  ]);
  await api.exams.updateQuestion(mcq, { correctAnswer: 'a' });
  expect(await api.exams.getAttempt(early)).toMatchObject({ answers: {}, score: 0 });
  expect(await api.exams.gradeEssays(early, grades)).toMatchObject({ answers: {}, score: 5 });
});

test("a group lists its own and its subject's exams, with the average of what was submitted", async () => {
  const { id: groupId, subjectId } = await make.group();
  const own = await examOf([], { groupId, subjectId, openAt: '2026-03-02T09:00:00Z' });
  await examOf([], { subjectId });
  await examOf([], { subjectId, groupId: (await make.group({ subjectId })).id });
  const best = await attempt(own.id, { status: 'submitted', score: 8.5, submittedAt: new Date() });
  await attempt(own.id, { status: 'submitted', score: 6, submittedAt: new Date() });
  const running = await attempt(own.id, { score: 1 });

  expect(await api.exams.listForGroup(groupId)).toMatchObject([
    { attempts: 3, submitted: 2, avgScore: 7.25, isSubjectWide: false },
    { attempts: 0, submitted: 0, avgScore: null, isSubjectWide: true },
  ]);
  expect((await api.exams.listAttempts(own.id))[0]?.id).toBe(running.id);
  expect(await api.exams.listForStudent(best.studentId)).toMatchObject([{ score: 8.5, examId: own.id }]);
  await api.exams.resetAttempt(best.id);
  expect(await api.exams.listForStudent(best.studentId)).toEqual([]);
});

test('another centre reaches nothing', async () => {
  const { id, ids } = await examOf([essay('A')]);
  const sat = await attempt(id, {});
  const bank = await api.questionBanks.create({ name: 'Bank' });
  const question = await api.bankQuestions.create(bank.id, essay('A'));
  const { exams, bankQuestions, questionBanks } = (await hostOf('owner@beta.test')).api;
  const own = await exams.create({ title: 'Own', ...WINDOW });

  const calls = [
    ...[exams.get, exams.duplicate, exams.delete, exams.close, exams.listAttempts].map(call => call(id)),
    ...[exams.duplicateQuestion, exams.deleteQuestion].map(call => call(ids[0])),
    ...[exams.getAttempt, exams.resetAttempt].map(call => call(sat.id)),
    ...[bankQuestions.list, questionBanks.delete].map(call => call(bank.id)),
    exams.listForStudent(sat.studentId),
    exams.addQuestionsFromBank(own.id, [question.id]),
    bankQuestions.update(question.id, { marks: 2 }),
  ];
  for (const message of await Promise.all(calls.map(refusal))) expect(message).toMatch('does not belong');
  expect(await exams.list()).toHaveLength(1);
});
