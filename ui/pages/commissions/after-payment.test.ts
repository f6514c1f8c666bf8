import { expect, test } from 'vitest';
import { startScreens } from '../../../tests/support/centre.ts';

const { ground, host, make, query, page, open, button, choose, row } = await startScreens({
  clock: '2026-07-20T10:00Z',
});
const { commissions, groups } = host.api;
const JUNE = { periodStart: '2026-06-01', periodEnd: '2026-06-30' };
const JULY = { periodStart: '2026-07-01', periodEnd: '2026-07-31' };

async function teach(name: string, percent: number, fees: [fee: number | null, students: number][]) {
  const { id: teacherId } = await make.teacher({
    name,
    commissionType: 'percent',
    commission: String(percent),
  });
  const taught = [];
  for (const [monthlyFeeEgp, students] of fees) {
    const group = await make.group({ teacherId, monthlyFeeEgp });
    for (let n = 0; n < students; n++) await make.enrolment({ groupId: group.id, startDate: '2026-05-01' });
    taught.push(group.id);
  }
  return { teacherId, taught };
}

const card = (name: string) => page.getByRole('article').filter({ hasText: name });
const figure = (label: string) =>
  page.getByRole('article').filter({ has: page.getByText(label, { exact: true }) });
const settled = async (period: typeof JUNE) =>
  Object.fromEntries(
    (await commissions.settle(period)).results.map(({ teacherName, computedAmount }) => [
      teacherName,
      computedAmount,
    ]),
  );

async function openTab() {
  await open('/reports');
  await page.getByRole('tab', { name: 'عمولات المدرسين' }).click();
}

const question = page.getByRole('alertdialog');
let taughtByMona = '';

test('a new teacher makes no debts of a month that is paid, and a late fee only its own', async () => {
  const mona = await teach('منى', 30, [
    [500, 3],
    [null, 3],
  ]);
  taughtByMona = mona.taught[0] as string;
  const karim = await teach('كريم', 20, [[4000, 2]]);
  const omar = await teach('عمر', 20, [[2570, 1]]);

  // 500 × 3 × 30%, 4000 × 2 × 20%, 2570 × 20%
  expect(await settled(JUNE)).toEqual({ منى: 450, كريم: 1600, عمر: 514 });
  for (const { id } of await commissions.listEntries(JUNE)) {
    await commissions.updateEntry({ id, patch: { paid: true } });
  }
  await groups.update(mona.taught[1] as string, { monthlyFeeEgp: 400 }); // 400 × 3 × 30% = 360
  await groups.update(karim.taught[0] as string, { teacherId: omar.teacherId });

  await openTab();
  await card('منى').getByText('في مستحقات بعدها لسه مش داخلة فيه').waitFor();
  expect(await page.getByText(/اتدفع فعلًا|لسه مش داخلة فيه/).count()).toBe(1);
  await card('منى').getByRole('button', { name: 'احتسب تاني' }).click();
  await question.getByText(/في 3 سجلات مدفوعة.*زي ما اتدفع/).waitFor();
  await question.getByRole('button', { name: 'احتساب' }).click();
  await card('منى').getByText('اتدفع فعلًا 450 جنيه · باقي 360 جنيه').waitFor();
  await page.getByText('لسه مش داخلة فيه').waitFor({ state: 'detached' });
  expect(await page.getByText('باقي').count()).toBe(1);

  await card('منى').getByLabel('التعديل').fill('10'); // her taxi
  await page.keyboard.press('Enter');
  await card('منى').getByText('باقي 370 جنيه').waitFor();
  await button('الباقي اتدفع').click();
  await figure('مدفوع').getByText('2,934 جنيه').waitFor();
  expect(await page.getByText('باقي').count()).toBe(0);
});

test('a payment is taken back only when the money is there, and the history keeps the sum', async () => {
  await openTab();
  const takeBack = () => card('عمر').getByRole('button', { name: 'إلغاء الدفع' }).click();
  await takeBack();
  await question.getByText('الـ 514 جنيه رجعوا، أو ما اتدفعوش أصلًا؟').waitFor();
  await page.keyboard.press('Enter'); // keeps it as it is
  await question.waitFor({ state: 'detached' });
  await figure('مدفوع').getByText('2,934 جنيه').waitFor();
  await takeBack();
  await question.getByRole('button', { name: 'إلغاء الدفع' }).click();
  await figure('مدفوع').getByText('2,420 جنيه').waitFor();
  await card('عمر').getByRole('button', { name: 'التفاصيل' }).click();
  await card('عمر').getByText('إلغاء الدفع (514 جنيه)').waitFor();
});

test('what was paid for two weeks is left out of the whole month, and asked about where it isn’t yet', async () => {
  const half = { periodStart: '2026-07-01', periodEnd: '2026-07-15' };
  await commissions.settle(JULY);
  await commissions.settle(half);
  for (const { id, teacherName } of await commissions.listEntries(half)) {
    if (teacherName === 'منى') await commissions.updateEntry({ id, patch: { paid: true } });
  }
  await openTab();
  await button('الشهر ده').click();
  // 810 and 2114 × 15 / 31
  await page.getByText(/Jul 01, 2026 – Jul 15, 2026.*مدفوع 392 جنيه، وغير مدفوع 1,023 جنيه/).waitFor();
  await card('منى').getByRole('button', { name: 'تحديد كـ مدفوع' }).click();
  await question.getByText(/منى.* اتدفع له 392 جنيه عن .*Jul 01, 2026 – Jul 15, 2026/).waitFor();
  await question.getByRole('button', { name: 'احتسب تاني' }).click();
  await question.getByRole('button', { name: 'احتساب' }).click();
  await card('منى').getByText('418 جنيه').first().waitFor();

  await button('عرض').click();
  await card('منى').getByRole('button', { name: 'إلغاء الدفع' }).waitFor();
  await page.getByText(/Jul 01, 2026 – Jul 31, 2026.*مدفوع 0 جنيه/).waitFor();
});

test('on a slow line, whoever corrects an adjustment at once is not taken for another desk', async () => {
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

test('whoever pays a month that still runs is asked, and led to the last one where that isn’t settled', async () => {
  await ground.setClock('2026-08-01T10:00Z');
  await teach('هالة', 10, [[500, 1]]);
  await query('delete from teacher_commission_entries where period_end = $1', ['2026-07-31']);
  await commissions.settle({ periodStart: '2026-08-01', periodEnd: '2026-08-31' });
  await openTab();
  await button('الشهر ده').click();
  await card('هالة').getByRole('button', { name: 'تحديد كـ مدفوع' }).click();
  await question
    .getByText(/الـ 50 جنيه دول نسبة الفترة كلها.*Aug 31, 2026.*الشهر اللي فات لسه متحسبش/)
    .waitFor();
  await question.getByRole('button', { name: 'الشهر اللي فات' }).click();
  await page.getByText('مفيش عمولات محتسبة للفترة دي لسه.').waitFor();
});

test('a month that was settled before its end says so only where more was earned, and is settled again first', async () => {
  await ground.setClock('2026-07-31T21:45Z'); // August in Cairo
  await commissions.settle(JULY);
  await ground.setClock('2026-08-01T10:00Z');
  await make.enrolment({ groupId: taughtByMona, startDate: '2026-07-30' });
  await openTab();
  await card('منى')
    .getByText(/^اتحسب يوم .*لسه مش داخلة فيه/)
    .waitFor();
  expect(await page.getByText('لسه مش داخلة فيه').count()).toBe(1);
  await card('منى').getByRole('button', { name: 'تحديد كـ مدفوع' }).click();
  await question.getByText('المبلغ ده مش كامل').waitFor();
  await question.getByRole('button', { name: 'احتسب تاني' }).click();
  await question.getByRole('button', { name: 'احتساب' }).click();
  await page.getByText('تم احتساب 4 مدرسين').waitFor();
  await page.getByText('لسه مش داخلة فيه').waitFor({ state: 'detached' });
  await card('منى').getByRole('button', { name: 'تحديد كـ مدفوع' }).click();
  await card('منى').getByRole('button', { name: 'إلغاء الدفع' }).waitFor();
});

test('a booking, a student and a group are deleted only after the question tells whose pay still counts them', async () => {
  await ground.setClock('2026-08-20T10:00Z');
  const { teacherId } = await teach('ندى', 10, []);
  const { id: groupId } = await make.group({ name: 'هندسة', teacherId, monthlyFeeEgp: 500 });
  for (const fullName of ['باسم', 'سلمى']) {
    const { id: studentId } = await make.student({ fullName });
    const stay = { status: 'cancelled', startDate: '2026-08-01', endDate: '2026-08-12' } as const;
    await make.enrolment({ groupId, studentId, ...stay });
  }
  const isTold = () => question.getByText(/لسه داخل في مستحقات .*ندى/).waitFor();

  await open('/bookings');
  await card('هندسة').getByRole('button', { name: 'عرض الحجوزات' }).click();
  await choose(row('باسم'), 'حذف');
  await isTold();
  await page.keyboard.press('Enter'); // keeps it
  await question.waitFor({ state: 'detached' });
  await row('باسم').waitFor();

  await open('/students');
  await choose(row('سلمى'), 'حذف');
  await isTold();
  await question.getByRole('button', { name: 'حذف' }).click();
  await row('سلمى').waitFor({ state: 'detached' });

  await open('/groups');
  await choose(card('هندسة'), 'حذف');
  await isTold();
});

test('before a group is paid that was handed on, the question names the colleague who was paid for its first half', async () => {
  await ground.setClock('2026-10-02T10:00Z');
  const [rania, tamer] = [await teach('رانيا', 10, [[500, 1]]), await teach('تامر', 10, [])];
  const half = { periodStart: '2026-09-01', periodEnd: '2026-09-15' };
  await commissions.settle(half);
  await groups.update(rania.taught[0] as string, { teacherId: tamer.teacherId });
  await commissions.settle({ ...half, periodEnd: '2026-09-30' });
  for (const { id, teacherName } of await commissions.listEntries(half)) {
    if (teacherName === 'رانيا') await commissions.updateEntry({ id, patch: { paid: true } });
  }
  await openTab();
  await card('تامر').getByRole('button', { name: 'تحديد كـ مدفوع' }).click();
  await question.getByText(/رانيا.* اتدفع له 25 جنيه/).waitFor();
});

test('the question also comes for a payment of which an earlier version kept no details', async () => {
  await ground.setClock('2026-10-02T10:00Z');
  await teach('ليلى', 10, [[500, 1]]);
  const half = { periodStart: '2026-09-01', periodEnd: '2026-09-15' };
  await commissions.settle({ ...half, periodEnd: '2026-09-30' });
  await commissions.settle(half);
  const paid = (await commissions.listEntries(half)).find(({ teacherName }) => teacherName === 'ليلى');
  await commissions.updateEntry({ id: paid?.id as string, patch: { paid: true } });
  await query('update teacher_commission_entries set line_items = null where id = $1', [paid?.id]);
  await openTab();
  await card('ليلى').getByRole('button', { name: 'تحديد كـ مدفوع' }).click();
  await question.getByText(/ليلى.* اتدفع له 25 جنيه/).waitFor();
});
