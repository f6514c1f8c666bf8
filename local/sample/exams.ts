/*
 * Stores question banks with their questions, then exams built from copies of them and, for exams
 * that aren't drafts, the students' attempts. Subjects, groups and subscriptions are read through
 * `rows`, so they have to be added before. The first loop gathers what the second needs: for each
 * bank its subject, that subject's active groups and the stored questions. Answers and manual
 * grades use the ids of the exam's own questions, not those of the bank.
 */
import { addDays } from '../../common/day.ts';
import { isAnswerCorrect, sumOfMarks } from '../../common/questions.ts';
import { schema } from '../../db/client.ts';
import type { Exam, ExamQuestion } from '../../db/schema/index.ts';
import type { NewRow, Sample } from './context.ts';
import { BANKS } from './questions.ts';

/** The exams take these in turn. `daysAgo`: when the exam opened. */
const PLANS = [
  { status: 'published', examType: 'monthly', titleAr: 'امتحان الشهر', title: 'Monthly exam', daysAgo: 4 },
  { status: 'closed', examType: 'review', titleAr: 'مراجعة الباب الأول', title: null, daysAgo: 30 },
  { status: 'published', examType: 'quiz', titleAr: 'كويز الأسبوع', title: null, daysAgo: 2 },
  { status: 'draft', examType: 'final', titleAr: 'امتحان آخر الترم', title: 'End of term', daysAgo: -20 },
  { status: 'archived', examType: 'quiz', titleAr: 'تحديد المستوى', title: null, daysAgo: 75 },
] as const;

export async function addExams(sample: Sample) {
  const { add, rows, random, sizes, today } = sample;
  const banks = [];
  for (const { subject, questions, ...names } of BANKS) {
    const subjectId = rows(schema.subjects).find(({ name }) => name === subject)?.id;
    const description = 'أسئلة الباب الأول، للكويزات وامتحانات الشهر.';
    for (const { id } of await add(schema.questionBanks, [{ ...names, subjectId, description }])) {
      const placed = questions.map((question, i) => ({ ...question, bankId: id, position: i + 1 }));
      const groups = rows(schema.groups).filter(
        group => group.subjectId === subjectId && group.status === 'active',
      );
      banks.push({ subject, subjectId, groups, questions: await add(schema.bankQuestions, placed) });
    }
  }

  for (let i = 0; i < sizes.exams; i++) {
    // With three banks and five plans, a pair comes back only after 15 exams. Exam 0 is the first
    // bank with the monthly plan, exam 5 the third bank with that plan.
    const [bank, plan] = [banks[i % banks.length], PLANS[i % PLANS.length]];
    if (!bank || !plan) continue;
    const { daysAgo, titleAr, ...kind } = plan;
    // Odd exams are for one group, even ones for the whole subject. `pick` gives undefined for an
    // empty list, so a subject without active groups gets an exam without a group.
    const group = i % 2 ? random.pick(bank.groups) : undefined;
    // Counted from today: `daysAgo` 4 opens the exam four days ago and closes it in ten, 30 closes
    // it 16 days ago, and the draft's -20 opens it in 20 days. `Math.max` keeps the draft's
    // `createdAt` at yesterday instead of a day in the future.
    const openAt = new Date(`${addDays(today, -daysAgo)}T09:00`);
    const [exam] = (await add(schema.exams, [
      {
        ...kind,
        slug: `ex_${random.text('abcdefghjkmnpqrstuvwxyz23456789', 8)}`,
        titleAr: `${titleAr} — ${bank.subject}`,
        subjectId: bank.subjectId,
        groupId: group?.id,
        totalMarks: sumOfMarks(bank.questions),
        navigationMode: 'free',
        openAt,
        closeAt: new Date(`${addDays(today, 14 - daysAgo)}T21:00`),
        createdAt: new Date(`${addDays(today, -Math.max(daysAgo, 0) - 1)}T12:00`),
      },
    ])) as [Exam];
    const questions = await add(
      schema.examQuestions,
      bank.questions.map(({ id, ...question }) => ({
        ...question,
        examId: exam.id,
        sourceBankQuestionId: id,
        createdAt: exam.createdAt,
      })),
    );
    if (exam.status === 'draft') continue;

    const groupIds = (group ? [group] : bank.groups).map(({ id }) => id);
    const enrolled = rows(schema.subscriptions).filter(
      row => row.status === 'active' && groupIds.includes(row.groupId),
    );
    // A student in two groups of the subject has two subscriptions, and the set keeps that from
    // becoming two attempts. About a fifth of the students don't sit the exam.
    const studentIds = [...new Set(enrolled.map(row => row.studentId))].filter(() => random.chance(0.8));
    await add(
      schema.examAttempts,
      studentIds.map(id => drawAttempt(sample, exam, questions, id)),
    );
  }
}

/** As the exam portal stores it. The essays of open exams aren't marked yet. */
function drawAttempt(
  { random }: Sample,
  exam: Exam,
  questions: ExamQuestion[],
  studentId: string,
): NewRow<typeof schema.examAttempts> {
  const isOpen = exam.status === 'published';
  const status = random.chance(0.85)
    ? 'submitted'
    : random.pick(['expired', isOpen ? 'in_progress' : 'abandoned'] as const);
  // Up to a day after opening. The plans with attempts opened at least two days ago, so even the
  // latest start plus 60 minutes is in the past.
  const startedAt = new Date(exam.openAt.getTime() + random.int(0, 24 * 60) * 60_000);
  // A random choice can hit the right one: a true or false question ends up right in 0.7 + 0.3 / 2
  // = 85% of cases. Other questions without options get an empty answer.
  const wrongAnswer = ({ questionType, options }: ExamQuestion) =>
    questionType === 'true_false' ? random.pick(['t', 'f']) : options ? random.pick(options).key : '';
  const answers = Object.fromEntries(
    questions.map(row => [row.id, random.chance(0.7) ? row.correctAnswer : wrongAnswer(row)]),
  );
  const begun = {
    examId: exam.id,
    studentId,
    sessionToken: random.text('0123456789abcdef', 32),
    totalMarks: exam.totalMarks,
    status,
    startedAt,
    answers,
  } as const;
  // Unfinished attempts have neither a time of submission nor a score.
  if (status === 'in_progress' || status === 'abandoned') return begun;

  const essays = questions.filter(row => row.questionType === 'essay');
  // An answered essay gets 2.5 to 5 marks in half steps, an empty one 0. For an open exam the list
  // stays empty, so with one essay `needsManualGrading` is 0 < 1. Once closed it is 1 < 1, and a
  // bank without essays gives 0 < 0.
  const grades = isOpen
    ? []
    : essays.map(({ id }) => ({ id, marks: answers[id] ? random.int(5, 10) / 2 : 0 }));
  return {
    ...begun,
    submittedAt: new Date(startedAt.getTime() + (status === 'expired' ? 60 : random.int(12, 55)) * 60_000),
    score: sumOfMarks([...questions.filter(row => isAnswerCorrect(row, answers[row.id])), ...grades]),
    manualGrades: grades.length > 0 ? Object.fromEntries(grades.map(({ id, marks }) => [id, marks])) : null,
    needsManualGrading: grades.length < essays.length,
  };
}
