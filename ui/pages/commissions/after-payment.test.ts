import { expect, test } from 'vitest';
import { startScreens } from '../../../tests/support/centre.ts';

const { ground, host, make, page, open, button } = await startScreens({
  clock: '2026-07-20T10:00Z',
});
const { commissions, groups } = host.api;
const JUNE = { periodStart: '2026-06-01', periodEnd: '2026-06-30' };
const JULY = { periodStart: '2026-07-01', periodEnd: '2026-07-31' };

async function teach(name: string, percent: number, monthlyFeeEgp: number, students: number) {
  const terms = { commissionType: 'percent', commission: String(percent) } as const;
  const { id: teacherId } = await make.teacher({ name, ...terms });
  const { id: groupId } = await make.group({ teacherId, monthlyFeeEgp });
  for (let n = 0; n < students; n++) await make.enrolment({ groupId, startDate: '2026-05-01' });
  return { teacherId, groupId };
}

const card = (name: string) => page.getByRole('article').filter({ hasText: name });
const figure = (label: string) =>
  page
    .getByRole('article')
    .filter({ has: page.getByText(label, { exact: true }), hasNot: page.getByRole('button') });

async function openTab() {
  await open('/reports');
  await page.getByRole('tab', { name: 'عمولات المدرسين' }).click();
}

const question = page.getByRole('alertdialog');
const lastLesson = page.getByText('احتسب تاني بعد آخر حصة');

test('what comes after a payment is its rest, and a new teacher makes no debts of a month that is paid', async () => {
  const mona = await teach('منى', 30, 500, 3);
  const karim = await teach('كريم', 20, 4000, 2);
  const omar = await teach('عمر', 20, 2570, 1);
  await commissions.settle(JUNE); // 450, 1600 and 514
  for (const { id } of await commissions.listEntries(JUNE)) {
    await commissions.updateEntry({ id, patch: { paid: true } });
  }
  await make.enrolment({ groupId: mona.groupId, startDate: '2026-06-28' });
  await groups.update(karim.groupId, { teacherId: omar.teacherId });

  await openTab();
  await card('منى').waitFor();
  await button('احتساب').click();
  await question.getByText(/سجلات مدفوعة: 3.*زي ما اتدفع/).waitFor();
  await question.getByRole('button', { name: 'احتساب' }).click();
  await card('منى').getByText('اتدفع فعلًا 450 جنيه · باقي 150 جنيه').waitFor();
  expect(await page.getByText('باقي').count()).toBe(1);

  await card('منى').getByLabel('التعديل').fill('10'); // her taxi
  await page.keyboard.press('Enter');
  await card('منى').getByText('باقي 160 جنيه').waitFor();
  await button('الباقي اتدفع').click();
  await figure('مدفوع').getByText('2,724 جنيه').waitFor();
  expect(await page.getByText('باقي').count()).toBe(0);
});

test('a payment is taken back only when the money is there, and the history keeps the sum', async () => {
  await openTab();
  const takeBack = () => card('عمر').getByRole('button', { name: 'إلغاء الدفع' }).click();
  await takeBack();
  await question.getByText('الـ 514 جنيه رجعوا، أو ما اتدفعوش أصلًا؟').waitFor();
  await page.keyboard.press('Enter'); // keeps it as it is
  await question.waitFor({ state: 'detached' });
  await figure('مدفوع').getByText('2,724 جنيه').waitFor();
  await takeBack();
  await question.getByRole('button', { name: 'إلغاء الدفع' }).click();
  await figure('مدفوع').getByText('2,210 جنيه').waitFor();
  await card('عمر').getByRole('button', { name: 'التفاصيل' }).click();
  await card('عمر').getByText('إلغاء الدفع (514 جنيه)').waitFor();
});

test('on a slow connection, correcting an adjustment at once isn’t refused as another desk’s change', async () => {
  await openTab();
  const adjustment = card('عمر').getByLabel('التعديل');
  await adjustment.waitFor();
  ground.database.delay(300);
  for (const amount of ['10', '100']) {
    await adjustment.fill(amount);
    await adjustment.press('Enter');
  }
  await card('عمر').getByText('614 جنيه').first().waitFor();
  expect(await page.getByText('اتغيّرت بعد ما ظهرت لك').count()).toBe(0);
});

test('the question before an entry is deleted names the adjustment that was typed last, and cancelling keeps it', async () => {
  await openTab();
  const remove = card('عمر').getByRole('button', { name: 'حذف' });
  await remove.waitFor();
  ground.database.delay(300);
  await card('عمر').getByLabel('التعديل').fill('-500'); // his advance
  await remove.click(); // also saves the field, which loses the focus
  await question.getByText('والتعديل (خصم 500 جنيه) مش هيرجع معاه.').waitFor();
  await question.getByRole('button', { name: 'إلغاء' }).click();
  await card('عمر').getByText('14 جنيه', { exact: true }).waitFor();
  const omar = (await commissions.listEntries(JUNE)).find(({ teacherName }) => teacherName === 'عمر');
  const steps = await commissions.listAudit({ entryId: omar?.id });
  expect(steps.filter(({ afterValue }) => afterValue === -500)).toHaveLength(1);
});

test('one question tells that a month still runs, and which of its days are paid already', async () => {
  const half = { ...JULY, periodEnd: '2026-07-15' };
  await commissions.settle(JULY);
  await commissions.settle(half);
  const paid = (await commissions.listEntries(half)).find(({ teacherName }) => teacherName === 'منى');
  await commissions.updateEntry({ id: paid?.id ?? '', patch: { paid: true } });
  await openTab();
  await button('الشهر ده').click();
  // 600 and 2114 × 15 / 31
  await page.getByText(/Jul 01, 2026 – Jul 15, 2026.*مدفوع 290 جنيه، وغير مدفوع 1,023 جنيه/).waitFor();
  expect(await lastLesson.count()).toBe(0); // all are paid by percentage
  await card('منى').getByRole('button', { name: 'تحديد كـ مدفوع' }).click();
  await question.getByText('تحدد 600 جنيه كمدفوعين').waitFor();
  await question.getByText(/Jul 31, 2026.*منى.* 290 جنيه عن .*Jul 01, 2026.*Jul 15, 2026/).waitFor();
  await page.keyboard.press('Enter'); // keeps it as it is
  await question.waitFor({ state: 'detached' });
  await card('منى').getByRole('button', { name: 'تحديد كـ مدفوع' }).click();
  await question.getByRole('button', { name: 'تحديد كـ مدفوع' }).click();
  await card('منى').getByRole('button', { name: 'إلغاء الدفع' }).waitFor();

  await button('عرض').click();
  await page.getByText(/Jul 01, 2026 – Jul 31, 2026.*مدفوع 600 جنيه/).waitFor();
});

test('names the colleague who was already paid for the first half of the month', async () => {
  await ground.setClock('2026-10-02T10:00Z');
  const [rania, tamer] = [await teach('رانيا', 10, 500, 1), await teach('تامر', 10, 500, 0)];
  const half = { periodStart: '2026-09-01', periodEnd: '2026-09-15' };
  await commissions.settle(half);
  await groups.update(rania.groupId, { teacherId: tamer.teacherId });
  await commissions.settle({ ...half, periodEnd: '2026-09-30' });
  const paid = (await commissions.listEntries(half)).find(({ teacherName }) => teacherName === 'رانيا');
  await commissions.updateEntry({ id: paid?.id ?? '', patch: { paid: true } });
  await openTab();
  await card('تامر').getByRole('button', { name: 'تحديد كـ مدفوع' }).click();
  await question.getByText(/رانيا.* اتدفع له قبل كده 25 جنيه/).waitFor();
});

test('a month that is settled on its last evening says what may be missing, until it is settled again', async () => {
  const october = { periodStart: '2026-10-01', periodEnd: '2026-10-31' };
  await make.teacher({ commissionType: 'fixed_per_lesson', commission: '50' });
  await ground.setClock('2026-10-31T18:00Z');
  await commissions.settle(october);
  await openTab();
  await button('الشهر ده').click();
  await lastLesson.waitFor();
  expect(await page.getByText('قبل ما تخلص').count()).toBe(0);

  await button('الشهر اللي فات').click(); // September, until the next day
  await ground.setClock('2026-11-01T10:00Z');
  const early = page.getByText(/الفترة دي اتحسبت يوم .*Oct 31, 2026.*قبل ما تخلص/);
  await early.waitFor();
  expect(await lastLesson.count()).toBe(0);
  ground.database.pause();
  await button('الشهر ده').click();
  await early.waitFor({ state: 'detached' }); // otherwise its button would settle November
  ground.database.resume();
  await button('الشهر اللي فات').click();
  await button('احتسب تاني').click();
  await question.getByRole('button', { name: 'احتساب' }).click();
  await page.getByText('قبل ما تخلص').waitFor({ state: 'detached' });
});
