import { expect, test } from 'vitest';
import { schema } from '../../../db/client.ts';
import { startScreens } from '../../../tests/support/centre.ts';
import { downloadedCsv } from '../../../tests/support/download.ts';
import { PATIENCE_MS } from '../../../tests/support/patience.ts';
import { openShellWindow } from '../../../tests/support/shell-window.ts';

const { ground, host, api, make, query, page, open, button, dialog, row, choose } = await startScreens();

const tab = (name: string) => page.getByRole('tab', { name }).click();
const card = (place: number) => page.locator('[data-q-id]').nth(place - 1);
const question = page.getByRole('alertdialog');
const WINDOW = { openAt: '2026-03-01T09:00Z', closeAt: '2099-03-09T09:00Z' };

/** Hands in equal papers with 6 of 10 marks. The essay, which has the other 4, isn't marked yet. */
async function handIn(...names: string[]) {
  const group = await make.group({ name: 'الأولى' });
  const exam = await api.exams.create({
    titleAr: 'مارس',
    ...WINDOW,
    groupId: group.id,
    subjectId: group.subjectId,
  });
  const options = Object.entries({ a: 'London', b: 'Paris' }).map(([key, text]) => ({
    key,
    text,
    textAr: null,
  }));
  const choice = await api.exams.addQuestion(exam.id, {
    questionType: 'mcq',
    questionText: 'Which?',
    options,
    correctAnswer: 'b',
    marks: 6,
  });
  const essay = await api.exams.addQuestion(exam.id, {
    questionType: 'essay',
    questionText: 'Why?',
    marks: 4,
  });
  const papers = new Map<string, { id: string; studentId: string }>();
  for (const fullName of names) {
    const { id: studentId } = await make.student({ fullName });
    const paper = await make.row(schema.examAttempts, {
      examId: exam.id,
      studentId,
      sessionToken: fullName,
      totalMarks: 10,
      status: 'submitted',
      submittedAt: new Date(),
      score: 6,
      needsManualGrading: true,
      answers: { [choice.id]: 'b', [essay.id]: 'لأن' },
    });
    papers.set(fullName, paper);
  }
  return { exam, group, choice, essay, papers };
}

async function markEssay(student: string, marks: string, score: string) {
  await row(student).getByRole('button', { name: 'عرض' }).click();
  await dialog.getByLabel('الدرجة الممنوحة').fill(marks);
  await dialog.getByText(score).waitFor();
  await dialog.getByRole('button', { name: 'حفظ الدرجات' }).click();
  await dialog.waitFor({ state: 'detached' });
  await row(student).getByText(score).waitFor();
}

test('three equal papers get the same mark everywhere, whatever changes while they are marked', async () => {
  await ground.database.query(`update tenants set vertical = 'academic'`);
  const { exam, group, choice, papers } = await handIn('منى', 'هدى', 'سارة');
  await open(`/students/${papers.get('منى')?.studentId}?tab=exams`);
  await page.getByText('محتاج مراجعة').waitFor();
  expect(await page.getByText(/متوسط|التقدير التراكمي/).count()).toBe(0);
  await open(`/exams/${exam.id}`);
  await tab('النتايج');
  await markEssay('منى', '3', '9 / 10');

  await tab('الأسئلة');
  const marks = card(1).getByLabel('الدرجة');
  await marks.fill('30');
  await page.keyboard.press('Tab');
  await question.getByText(/عدد اللي سلّموا: 3.* هيفضل هناك زي ما هو/).waitFor();
  await page.keyboard.press('Enter'); // cancels
  await expect.poll(() => marks.inputValue()).toBe('6');
  await card(1).getByRole('button', { name: 'A', exact: true }).click();
  await question.getByRole('button', { name: 'إلغاء' }).click();
  await marks.fill('12');
  await tab('النتايج');
  await question.getByRole('button', { name: 'غيّر' }).click();
  await row('منى').getByText('15 / 16').waitFor();
  expect((await api.exams.get(exam.id))?.questions[0]?.correctAnswer).toBe('b');
  const { lines: early } = await downloadedCsv(page.getByRole('button', { name: 'CSV' }));
  expect(early.filter(line => line.includes('محتاج مراجعة'))).toHaveLength(2);
  await markEssay('هدى', '3', '15 / 16');

  await tab('الأسئلة');
  await card(1).getByRole('button', { name: 'حذف' }).click();
  await question.getByText('عدد اللي سلّموا: 3. الدرجات اللي أخدوها فيه هتروح منهم').waitFor();
  await question.getByRole('button', { name: 'حذف' }).click();
  await expect
    .poll(async () => (await api.exams.get(exam.id))?.questions.some(({ id }) => id === choice.id))
    .toBe(false);
  await tab('النتايج');
  await markEssay('سارة', '3', '3 / 4');

  await page.locator('.card').filter({ hasText: 'متوسط الدرجة' }).getByText('3 / 4').waitFor();
  expect(await page.getByRole('cell', { name: '3 / 4' }).count()).toBe(3);
  const { lines } = await downloadedCsv(page.getByRole('button', { name: 'CSV' }));
  for (const line of lines.slice(1)) expect(line.replaceAll('"', '')).toMatch(/^[^,]+,3,[^,]+,4,تم التسليم,/);
  for (const { studentId } of papers.values()) {
    await open(`/students/${studentId}?tab=exams`);
    await page.getByRole('cell', { name: '3 / 4' }).waitFor();
    await page.getByText(/متوسط \W*75%/).waitFor();
  }
  expect(await api.exams.listForGroup(group.id)).toMatchObject([{ avgScore: 3, avgTotal: 4 }]);
});

test('a typo mended in a window of before leaves a key and an option that a colleague has corrected', async () => {
  const { exam, choice } = await handIn('ندى');
  const stored = async () => (await api.exams.get(exam.id))?.questions[0];
  const fifth = { key: 'e', text: 'five', textAr: 'خمسة' };
  await api.exams.updateQuestion(choice.id, { options: [...(choice.options ?? []), fifth] });
  await open(`/exams/${exam.id}`);
  await tab('الأسئلة');
  await card(1).getByLabel('اختيار A').waitFor();
  const second = { key: 'b', text: 'تاني', textAr: null };
  await api.exams.updateQuestion(choice.id, { correctAnswer: 'a', typedOptions: [second] });
  await card(1).getByLabel('اختيار A').fill('أول');
  await expect.poll(async () => (await stored())?.options?.[0]?.text).toBe('أول');
  expect(await stored()).toMatchObject({
    correctAnswer: 'a',
    options: [{ key: 'a' }, second, fifth],
  });

  // An option that is emptied and typed again keeps its row and its text in the other language.
  await card(1).getByLabel('اختيار E').fill('');
  await expect.poll(async () => (await stored())?.options?.length).toBe(2);
  await card(1).getByLabel('اختيار E').fill('5');
  await expect.poll(async () => (await stored())?.options?.[2]).toEqual({ ...fifth, text: '5' });

  // A text is stored even if the window closes while it is typed.
  await card(1).getByLabel('نص السؤال (عربي)').fill('أنهي؟');
  await open('/exams');
  await expect.poll(async () => (await stored())?.questionTextAr).toBe('أنهي؟');
});

test(
  'a window closed over new marks asks about the papers before it goes, and about nothing else',
  async () => {
    const { exam } = await handIn('مريم');
    const { browser, evaluate, open: show, onClosed } = await openShellWindow(host);
    const sees = (found: string) =>
      expect.poll(() => evaluate(`Boolean(${found})`), { timeout: PATIENCE_MS }).toBe(true);
    const type = async (field: string, text: string) => {
      await sees(`document.querySelector('${field}')`);
      await evaluate(`document.querySelector('${field}').select()`);
      await browser.sendPage('Input.insertText', { text });
    };
    await show(`/exams/${exam.id}`);
    const questions = `document.querySelectorAll('[role=tab]')[1]`;
    await sees(questions);
    await evaluate(`${questions}.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }))`);
    await type('[data-q-id] textarea[dir=rtl]', 'أنهي؟');
    await type('[data-q-id] input[inputmode=numeric]', '16');

    await browser.sendPage('Page.close');
    await sees(`document.querySelector('[role=alertdialog]')?.innerText.includes('عدد اللي سلّموا: 1')`);
    const isClosed = async () => {
      // Clicks again and again, since a new dialog ignores the first clicks. The window may close before this returns.
      evaluate(`document.querySelector('[role=alertdialog] button:last-of-type')?.click()`).catch(() => {});
      return onClosed.mock.calls.length;
    };
    await expect.poll(isClosed, { timeout: PATIENCE_MS }).toBe(1);
    const [question] = (await api.exams.get(exam.id))?.questions ?? [];
    expect(question).toMatchObject({ marks: 16, questionTextAr: 'أنهي؟' });
  },
  4 * PATIENCE_MS,
);

test('an exam that is over gives no second try, and what was never handed in can be marked', async () => {
  const { exam, papers } = await handIn('عمر', 'سلمى');
  const unfinished = `update exam_attempts set status = 'in_progress', submitted_at = null, score = null where id = $1`;
  await query(unfinished, [papers.get('عمر')?.id]);
  await open(`/exams/${exam.id}`);
  await tab('النتايج');
  await row('سلمى').waitFor();
  await api.exams.close(exam.id);
  await row('سلمى').getByRole('button', { name: 'إعادة' }).click();
  await question.getByText('هتضيع للأبد').waitFor();
  await question.getByRole('button', { name: 'حذف' }).click();
  await row('سلمى').waitFor({ state: 'detached' });
  await markEssay('عمر', '2', '8 / 10');
});

test('neither marks nor a paper that came since are wiped from the screen of before', async () => {
  const { exam, essay, papers } = await handIn('نادية');
  const { id } = papers.get('نادية') as { id: string };
  await open(`/exams/${exam.id}`);
  await tab('النتايج');
  await row('نادية').getByRole('button', { name: 'عرض' }).click();
  await dialog.getByText('اللى اختاره: b (Paris)').waitFor();
  const marks = dialog.getByLabel('الدرجة الممنوحة');
  await marks.fill('1');
  await api.exams.gradeEssays(id, { [essay.id]: 4 });
  await button('حفظ الدرجات').click();
  await page.getByText('الورقة دي اتغيّرت').waitFor();
  await expect.poll(() => marks.inputValue()).toBe('4');
  await marks.fill('3');
  await button('حفظ الدرجات').click();
  await row('نادية').getByText('9 / 10').waitFor();

  await api.exams.gradeEssays(id, { [essay.id]: 2 });
  const clear = async () => {
    await button('إعادة').click();
    await question.getByText('تمسح ورقة نادية؟').waitFor();
    await question.getByRole('button', { name: 'إعادة' }).click();
  };
  await clear();
  await row('نادية').getByText('8 / 10').waitFor();
  await clear();
  await page.getByText('لسه مفيش محاولات').waitFor();
});

test('a total changes the marks only after a confirmation, and is dropped when its tab is left', async () => {
  const { exam } = await handIn('ليلى');
  const marks = async () => (await api.exams.get(exam.id))?.questions.map(row => row.marks);
  const total = page.getByLabel('إجمالي الدرجات');
  await open(`/exams/${exam.id}`);
  await total.fill('1');
  await button('حفظ').click();
  await page.getByText('الامتحان فيه 2 سؤال، وأقل درجة للسؤال 1').waitFor();
  await total.fill('20');
  const came = { examId: exam.id, sessionToken: 'came', totalMarks: 10, status: 'submitted' } as const;
  await make.row(schema.examAttempts, { ...came, studentId: (await make.student()).id });
  await button('حفظ').click();
  await question.getByText('عدد اللي سلّموا: 2').waitFor();
  await question.getByRole('button', { name: 'إلغاء' }).click();
  expect(await total.inputValue()).toBe('20');

  await tab('الأسئلة');
  await card(1).getByLabel('الدرجة').fill('5');
  await page.keyboard.press('Tab');
  await question.getByRole('button', { name: 'غيّر' }).click();
  await expect.poll(marks).toEqual([5, 4]);
  await tab('الإعدادات');
  await expect.poll(() => total.inputValue()).toBe('9');
  await button('انشر').click();
  await button('اقفل الامتحان').waitFor();
  expect(await marks()).toEqual([5, 4]);
});

test("a copy with last term's dates or group is published once it has others, typed or stored", async () => {
  const { exam } = await handIn();
  await api.exams.update(exam.id, { closeAt: '2026-03-09T09:00Z' });
  await open('/exams');
  await choose(row(exam.slug), 'انشر');
  await page.getByText('مواعيد الامتحان عدّت').waitFor();
  await open(`/exams/${exam.id}`);
  await page.getByLabel('ميعاد القفل').fill('1/2/2099');
  await button('انشر').click();
  await button('اقفل الامتحان').waitFor();
  expect((await api.exams.get(exam.id))?.closeAt.toISOString()).toMatch(/^2099-02-01/);

  const copy = await api.exams.duplicate(exam.id);
  await api.exams.update(copy.id, { closeAt: '2026-03-09T09:00Z' });
  await open(`/exams/${copy.id}`);
  await button('انشر').waitFor();
  const group = await make.group({ name: 'سبت 4', status: 'inactive', archivedAt: new Date() });
  await api.exams.update(copy.id, { closeAt: '2099-04-01T09:00Z', groupId: group.id });
  await button('انشر').click();
  await page.getByText('ودي في الأرشيف').waitFor();
  await api.exams.update(copy.id, { groupId: null });
  await button('انشر').click();
  await button('اقفل الامتحان').waitFor();
  expect(await page.getByLabel('ميعاد القفل').inputValue()).toBe('2099-04-01');
});

test('a random draw leaves out what the exam has, also as a copy, and what is not finished', async () => {
  const bank = await api.questionBanks.create({ name: 'العينة' });
  const essays = ['حل 3 + x', 'B', 'C'].map(
    questionText => ({ questionType: 'essay', questionText }) as const,
  );
  const { ids } = await api.bankQuestions.bulkCreate(bank.id, essays);
  await api.bankQuestions.create(bank.id, { questionType: 'true_false', questionText: 'D' });
  const source = await api.exams.create({ titleAr: 'عينة', ...WINDOW });
  const pasted = 'حل \u200E3 + x';
  await api.exams.addQuestion(source.id, { questionType: 'essay', questionText: pasted });
  const { id } = await api.exams.duplicate(source.id);
  await api.exams.addQuestionsFromBank(id, ids.slice(1, 2));
  await open(`/exams/${id}`);
  await tab('الأسئلة');
  await button('إضافة من بنك').click();
  await dialog.getByRole('tab', { name: 'عيّنة عشوائية' }).click();
  await page.getByText('أسئلة مطابقة موجودة في الامتحان بالفعل، ومش هتتكرر: 2').waitFor();
  await page.getByText('أسئلة مطابقة لسه ناقصة، ومش هتتضاف: 1').waitFor();
  await button('إضافة 1 عشوائي').click();
  await card(3).waitFor();
  expect((await api.exams.get(id))?.questions.map(row => row.questionText)).toEqual([pasted, 'B', 'C']);
});
