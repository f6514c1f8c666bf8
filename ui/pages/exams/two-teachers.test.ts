import { expect, test } from 'vitest';
import { schema } from '../../../db/client.ts';
import { startScreens } from '../../../tests/support/centre.ts';
import { controlsOf } from '../../../tests/support/controls.ts';

const { ground, api, make, page, open, button, dialog, hostOf } = await startScreens();
const colleague = await hostOf('owner@alpha.test');

const SHEET = `1) عاصمة مصر؟
أ) الإسكندرية
ب) القاهرة *
ج) أسوان

2) د. زويل كان أستاذ:
أ - الكيمياء
ب - التاريخ
الإجابة: أ

3) ناتج 2 + 2؟
a) 3
* b) 4

4) أكبر كوكب؟
أ) المشتري
ب) زحل
الإجابة: د`;

test('two teachers write one exam from a pasted sheet, publish it, and close it on purpose', async () => {
  const exam = await api.exams.create({
    titleAr: 'شهر مارس',
    openAt: '2026-03-01T09:00Z',
    closeAt: '2099-03-09T09:00Z',
  });
  const stored = async () => {
    const { questions, ...rest } = (await api.exams.get(exam.id)) ?? { questions: [] };
    return { ...rest, questions: questions.map(row => `${row.questionTextAr} ${row.correctAnswer}`) };
  };
  const tab = (name: string, at = page) => at.getByRole('tab', { name }).click();
  const text = (place: number, at = page) => at.getByLabel('نص السؤال (عربي)').nth(place - 1);

  await open(`/exams/${exam.id}`);
  expect(await page.getByLabel('إجمالي الدرجات').isDisabled()).toBe(true);
  await tab('الأسئلة');
  await button('إلصاق مجموعة MCQs').click();
  await dialog.getByRole('textbox').fill(SHEET);
  await dialog.getByRole('listitem').filter({ hasText: 'أكبر كوكب؟' }).getByText('ما اتفهمش').waitFor();
  await button('إضافة 3 سؤال').click();
  await text(3).waitFor();
  const { questions } = await stored();
  expect(questions).toEqual(['1) عاصمة مصر؟ b', '2) د. زويل كان أستاذ: a', '3) ناتج 2 + 2؟ b']);
  for (const [kind, answer] of [
    ['صح / غلط', 't'],
    ['اختيار من متعدد', 'b'],
  ] as const) {
    await page.getByRole('combobox', { name: 'النوع' }).first().click();
    await page.getByRole('option', { name: kind }).click();
    await expect.poll(async () => (await stored()).questions[0]).toBe(`1) عاصمة مصر؟ ${answer}`);
  }
  expect(await page.getByLabel('اختيار B').first().inputValue()).toBe('القاهرة');

  const other = await ground.openWindow(colleague);
  const its = controlsOf(other);
  await other.goto(`${colleague.pageUrl}#/exams/${exam.id}`);
  await tab('الأسئلة', other);
  await its.button('حذف').nth(1).click();
  await other.getByRole('alertdialog').getByRole('button', { name: 'حذف' }).click();
  await text(3, other).waitFor({ state: 'detached' });

  // What is typed into a deleted question goes with it, and other changes are still saved.
  await text(2).fill('زويل كان أستاذ:');
  await page.getByText('ده مابقاش موجود').waitFor();
  await text(3).waitFor({ state: 'detached' });
  await tab('الإعدادات');
  await page.getByLabel('المدة (بالدقايق)').fill('20');
  await button('انشر').click();
  await button('اقفل الامتحان').waitFor();
  expect(await stored()).toMatchObject({
    status: 'published',
    durationMinutes: 20,
    questions: { length: 2 },
  });

  await tab('الإعدادات', other);
  await other.getByLabel('درجة النجاح').fill('2');
  await its.button('انشر').click();
  await its.button('اقفل الامتحان').waitFor();
  expect(await stored()).toMatchObject({ durationMinutes: 20, passingMarks: 2 });

  await make.row(schema.examAttempts, {
    examId: exam.id,
    studentId: (await make.student()).id,
    sessionToken: 't',
    totalMarks: 3,
    status: 'in_progress',
  });
  const question = page.getByRole('alertdialog').filter({ hasText: 'محاولات جارية دلوقتي (1)' });
  await button('اقفل الامتحان').click();
  await question.getByRole('button', { name: 'إلغاء' }).click();
  expect(await stored()).toMatchObject({ status: 'published' });
  await button('اقفل الامتحان').click();
  await question.getByRole('button', { name: 'اقفل الامتحان' }).click();
  await expect.poll(stored).toMatchObject({ status: 'closed' });
});
