import { expect, test } from 'vitest';
import { schema } from '../../../db/client.ts';
import { startScreens } from '../../../tests/support/centre.ts';
import { downloadedCsv } from '../../../tests/support/download.ts';

const { ground, host, make, query, page, open, button, choose } = await startScreens({
  clock: '2026-07-15T10:00Z',
});

const { id: teacherId } = await make.teacher({ name: 'عصام', commissionType: 'percent', commission: '10' });
const { id: groupId } = await make.group({ teacherId, monthlyFeeEgp: 500 });
await make.group({ teacherId, name: 'مراجعة', monthlyFeeEgp: null });
await make.enrolment({ groupId, startDate: '2026-05-01' });

const entry = page.getByRole('article').filter({ hasText: 'عصام' });
const figure = (label: string) =>
  page
    .getByRole('article')
    .filter({ has: page.getByText(label, { exact: true }), hasNot: page.getByRole('button') });

async function openTab() {
  await open('/reports');
  await page.getByRole('tab', { name: 'عمولات المدرسين' }).click();
}

test('last month is settled, adjusted, paid and settled again', async () => {
  await openTab();
  await button('احتساب').click();
  await page.getByText('تم احتساب 1 مدرس').waitFor();
  const notCarriedOver = entry.getByText('اكتبه الشهر الجاي بالسالب في خانة "التعديل"');
  await entry.getByLabel('التعديل').fill('-1000'); // an advance
  await page.keyboard.press('Enter');
  await notCarriedOver.waitFor();
  await entry.getByLabel('التعديل').fill('-12.5');
  for (const key of ['ArrowDown', 'Enter']) await page.keyboard.press(key); // as in a spreadsheet
  await notCarriedOver.waitFor({ state: 'detached' });
  await figure('غير مدفوع').getByText('38 جنيه').waitFor();
  await button('تحديد كـ مدفوع').click();
  await figure('مدفوع').getByText('38 جنيه').waitFor();

  await make.enrolment({ groupId, startDate: '2026-06-20' });
  await button('احتساب').click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'احتساب' }).click();
  await entry.getByText('اتدفع فعلًا 38 جنيه · باقي 50 جنيه').waitFor();
  await entry.getByText('اجمعه على المكتوب').waitFor();
  await figure('مدفوع').getByText('38 جنيه').waitFor();
  await button('التفاصيل').click();
  await entry.getByText('مجموعة "مراجعة" ملهاش سعر شهري').waitFor();
  expect(await entry.getByRole('cell', { name: '1 × 500' }).count()).toBe(2);
  await entry.getByText('احتساب (50 جنيه ← 100 جنيه)').waitFor();
  await entry.getByTitle('محمود عبد العزيز').first().waitFor();
});

test('a teacher whom a colleague has just paid is not paid again, nor an adjustment of his deleted', async () => {
  await openTab();
  await button('إلغاء الدفع').click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'إلغاء الدفع' }).click();
  await button('تحديد كـ مدفوع').waitFor();
  const [{ id = '' } = {}] = await host.api.commissions.listEntries({ teacherId });
  await host.api.commissions.updateEntry({ id, patch: { paid: true } });
  expect((await downloadedCsv(button('CSV'))).lines[1]).toContain(',2026-07-15 ');
  await button('تحديد كـ مدفوع').click();
  const refusal = page.getByText('البيانات دي اتغيّرت بعد ما ظهرت لك');
  await refusal.waitFor();
  await button('إلغاء الدفع').waitFor();

  await openTab();
  await button('حذف').click();
  await page.getByRole('alertdialog').waitFor();
  await host.api.commissions.updateEntry({ id, patch: { adjustment: 40 } });
  await page.getByRole('alertdialog').getByRole('button', { name: 'حذف' }).click();
  await refusal.waitFor();
  await entry.getByText('140 جنيه').waitFor();
  await host.api.commissions.updateEntry({ id, patch: { adjustment: -12.5 } });
});

test('a stored payment is reported as stored even if the totals can’t be loaded', async () => {
  await openTab();
  await button('إلغاء الدفع').click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'إلغاء الدفع' }).click();
  await page.getByText('تم إلغاء حالة الدفع').waitFor();
  await query('alter table teachers rename to out_of_reach'); // the totals can't be loaded then, but the payment works
  await button('تحديد كـ مدفوع').click();
  await page
    .getByText('تم تحديده كـ مدفوع')
    .waitFor()
    .finally(() => query('alter table out_of_reach rename to teachers'));
  await page.getByRole('alert').getByRole('button').click();
  await figure('مدفوع').getByText('88 جنيه').waitFor();
});

test('a period that could not be read is neither called empty nor settled unasked', async () => {
  await openTab();
  await entry.waitFor();
  ground.database.cut();
  await button('الشهر ده').click();
  const retry = page.getByRole('alert').getByRole('button');
  await retry.waitFor();
  expect(await button('احتساب').isDisabled()).toBe(true);
  ground.database.resume();
  await page.getByText('مفيش عمولات محتسبة للفترة دي لسه.').waitFor();
  expect(await button('احتساب').isDisabled()).toBe(false);
});

test('the file has a deduction that was typed just before', async () => {
  for (const adjustment of [-30, -12.5]) {
    await openTab(); // a second press within 300 ms counts as a double click
    await entry.getByLabel('التعديل').fill(String(adjustment));
    const { lines } = await downloadedCsv(button('CSV'));
    expect(lines[1]).toContain(`,100,${adjustment},${100 + adjustment},`);
  }
});

test('the file is named after the entries in it, whatever the date fields say', async () => {
  await openTab();
  await entry.waitFor();
  const end = page.getByRole('textbox', { name: 'إلى' });
  await end.fill('2026-0');
  await button('احتساب').click(); // focuses the unfinished date
  await end.and(page.locator(':focus')).waitFor();
  await end.fill('2026-05-31');
  await page.getByText('تاريخ النهاية لازم يكون بعد البداية.').waitFor();
  expect(await page.getByText('YYYY-MM-DD').count()).toBe(0);
  await button('احتساب').click();
  await page.getByRole('listitem').getByText('تاريخ النهاية لازم يكون بعد البداية.').waitFor();
  expect(await page.locator('[data-sonner-toast]').count()).toBe(1); // typing the date has shown none

  expect(await downloadedCsv(button('CSV'))).toEqual({
    name: 'commissions_2026-06-01_to_2026-06-30.csv',
    lines: [
      expect.stringMatching(/الصافي \(جنيه\).*,اتدفع فعلًا \(جنيه\)$/),
      expect.stringMatching(/^عصام,percent,10,100,-12.5,87.5,.+,2026-07-15 .*,87.5$/),
    ],
  });

  await button('حذف').click();
  await page
    .getByRole('alertdialog')
    .getByText(/الدفع هيتشال مع السجل.*خصم 13 جنيه/)
    .waitFor();
  await page.keyboard.press('Enter'); // keeps the payment
  await button('حذف').and(page.locator(':focus')).waitFor(); // not the adjustment: keys would change it
  await entry.getByLabel('التعديل').fill('50');
  await button('حذف').click(); // also saves the field, which loses the focus
  await page.getByRole('alertdialog').getByRole('button', { name: 'حذف' }).click();
  await page.getByRole('alertdialog').waitFor({ state: 'detached' }); // while it is open, entries have no role
  await entry.waitFor({ state: 'detached' });
});

test('groups that earn in a month outside their term are named with the sum, archived or not, unless they were taught before it', async () => {
  const over = await make.semester({ startDate: '2026-02-01', endDate: '2026-05-31' });
  const next = await make.semester({ startDate: '2026-07-01', endDate: '2026-09-30' });
  const earning = { teacherId, monthlyFeeEgp: 500 };
  const old = await make.group({ ...earning, semesterId: over.id, name: 'ترم أول' });
  const coming = await make.group({ ...earning, semesterId: next.id, name: 'ترم تاني' });
  const spring = await make.semester({ startDate: '2026-02-01', endDate: '2026-06-14' });
  const summer = await make.semester({ startDate: '2026-06-15', endDate: '2026-08-31' });
  const ended = await make.group({ ...earning, semesterId: spring.id, name: 'ربيع' });
  const begun = await make.group({ ...earning, semesterId: summer.id, name: 'صيف' });
  const goingOn = await make.group({ ...earning, semesterId: next.id, name: 'مستمرة' });
  for (const { id } of [old, coming, ended, begun, goingOn])
    await make.enrolment({ groupId: id, startDate: '2026-05-01' });
  for (const { id } of [old, goingOn])
    await make.row(schema.attendanceSessions, { groupId: id, startedAt: new Date('2026-06-03T15:00Z') });
  await host.api.groups.archive(old.id);
  await host.api.commissions.settle({ periodStart: '2026-06-01', periodEnd: '2026-06-30' });
  await openTab();
  await page.getByText(/عصام.*: 100 جنيه \(.*ترم أول.*ترم تاني.*\)/).waitFor();
  await page.getByText(/عصام.*: 100 جنيه \(.*ربيع.*صيف.*\)/).waitFor();
  await button('الشهر ده').click();
  await button('احتساب').click();
  await page.getByText(/عصام.*: 100 جنيه \(.*ترم أول.*ربيع.*\)/).waitFor();
});

test("a teacher sees nothing of his colleagues' pay", async () => {
  await make.teacher({ name: 'نور', commissionType: 'percent', commission: '10' });
  await host.api.commissions.settle({ periodStart: '2026-06-01', periodEnd: '2026-06-30' });
  await host.signIn('teacher@alpha.test');
  await open('/reports');
  await page.getByRole('tab', { name: 'مبيعات المنتجات' }).waitFor();
  expect(await page.getByRole('tab', { name: 'عمولات' }).count()).toBe(0);
  await open(`/teachers/${teacherId}`);
  await page.getByRole('heading', { name: 'عصام' }).waitFor();
  expect(await page.getByText('10%').count()).toBe(0);
  await button('تعديل').click();
  await page.getByLabel('الاسم بالكامل').waitFor();
  expect(await page.getByLabel('العمولة').count()).toBe(0);

  await open('/teachers');
  await choose(page.getByRole('article').filter({ hasText: 'نور' }), 'حذف');
  const question = page.getByRole('alertdialog');
  await question.getByText('نور').waitFor();
  expect(await question.getByText(/تسوية|جنيه/).count()).toBe(0);
});
