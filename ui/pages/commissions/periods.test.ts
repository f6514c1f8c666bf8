import { beforeEach, expect, test } from 'vitest';
import { schema } from '../../../db/client.ts';
import { startScreens } from '../../../tests/support/centre.ts';

const { ground, host, make, query, page, open, button } = await startScreens();
const { commissions } = host.api;

const FIRST_HALF = { periodStart: '2026-11-01', periodEnd: '2026-11-14' };
const NOVEMBER = { ...FIRST_HALF, periodEnd: '2026-11-30' };

beforeEach(async () => {
  await query('truncate teachers, attendance_sessions cascade');
  await ground.setClock('2026-12-10T10:00Z');
});

async function teach(name: string, percent: number, ...groups: { name: string; fee: number }[]) {
  const terms = { commissionType: 'percent', commission: String(percent) } as const;
  const { id: teacherId } = await make.teacher({ name, ...terms });
  return Promise.all(
    groups.map(async ({ name, fee }) => {
      const { id: groupId } = await make.group({ teacherId, name, monthlyFeeEgp: fee });
      await make.enrolment({ groupId, startDate: '2026-05-01' });
      return groupId;
    }),
  );
}

const card = (name: string) => page.getByRole('article').filter({ hasText: name });
const question = page.getByRole('alertdialog');
const from = page.getByRole('textbox', { name: 'من', exact: true });

async function openTab() {
  await open('/reports');
  await page.getByRole('tab', { name: 'عمولات المدرسين' }).click();
}

test('a period names what is unpaid beside it, and one that overlaps settled ones is settled only if that is meant', async () => {
  await teach('هالة', 10, { name: 'فيزياء', fee: 600 }); // 60 pounds a month
  await teach('سامي', 20, { name: 'كيمياء', fee: 300 }, { name: 'أحياء', fee: 300 }); // 120
  await commissions.settle(FIRST_HALF); // 28 and 56
  const hala = (await commissions.listEntries(FIRST_HALF)).find(({ teacherName }) => teacherName === 'هالة');
  await commissions.updateEntry({ id: hala?.id ?? '', patch: { paid: true } });

  await openTab();
  await from.fill('2026-11-15');
  const beside = page.getByText(/Nov 01, 2026 – Nov 14, 2026.*مدفوع 28 جنيه، وغير مدفوع 56 جنيه/);
  await beside.waitFor();
  await button('احتساب').click();
  await card('سامي').getByText('64 جنيه').first().waitFor();
  expect(await question.count()).toBe(0);
  await beside.waitFor();

  await button('الشهر اللي فات').click();
  await button('احتساب').click();
  await question.getByText(/Nov 01, 2026 – Nov 30, 2026.* جزء منها محسوب قبل كده/).waitFor();
  await page.keyboard.press('Enter'); // leaves it unsettled
  await question.waitFor({ state: 'detached' });
  expect(await commissions.listEntries(NOVEMBER)).toEqual([]);
  await button('احتساب').click();
  await question.getByRole('button', { name: 'احتساب' }).click();
  await card('سامي').getByText('120 جنيه').first().waitFor();
});

test('an unsettled month names the days that its settled parts leave out', async () => {
  await teach('هالة', 10, { name: 'فيزياء', fee: 600 });
  await ground.setClock('2027-01-02T10:00Z');
  for (const [from, to] of [
    ['01', '15'],
    ['04', '10'],
    ['18', '30'],
  ])
    await commissions.settle({ periodStart: `2026-12-${from}`, periodEnd: `2026-12-${to}` });
  await openTab();
  const leftOut = page.getByText(/في ولا فترة منهم: .?Dec 16, 2026 – Dec 17, 2026.?، .?Dec 31, 2026.?$/);
  await leftOut.waitFor();
  await button('احتساب').click();
  await question.getByRole('button', { name: 'احتساب' }).click();
  await leftOut.waitFor({ state: 'detached' });
});

test('on an old page too, a period of which a colleague has settled a part meanwhile is settled only if that is meant', async () => {
  await teach('هالة', 10, { name: 'فيزياء', fee: 600 });
  await openTab();
  await page.getByText('مفيش عمولات محتسبة للفترة دي لسه.').waitFor();
  await commissions.settle(FIRST_HALF);
  await button('احتساب').click();
  await question.getByText(/جزء منها محسوب قبل كده/).waitFor();
  expect(await commissions.listEntries(NOVEMBER)).toEqual([]);
});

test('on an old page too, a teacher whom a colleague has paid for half of a month is paid for all of it only if that is meant', async () => {
  await teach('هالة', 10, { name: 'فيزياء', fee: 600 });
  await commissions.settle(NOVEMBER);
  await openTab();
  await button('تحديد كـ مدفوع').waitFor();
  await commissions.settle(FIRST_HALF);
  const [entry] = await commissions.listEntries(FIRST_HALF);
  await commissions.updateEntry({ id: entry?.id ?? '', patch: { paid: true } });
  await button('تحديد كـ مدفوع').click();
  await question.getByText(/هالة.* اتدفع له قبل كده 28 جنيه/).waitFor();
});

test('a deduction is typed with its minus behind it, and one that can’t be read isn’t paid out', async () => {
  await teach('هالة', 10, { name: 'فيزياء', fee: 5000 }); // 500 pounds a month
  await commissions.settle(NOVEMBER);
  await openTab();
  const adjustment = card('هالة').getByLabel('التعديل');
  await adjustment.click();
  await page.keyboard.type('120 سلفة');
  await button('تحديد كـ مدفوع').click();
  await adjustment.and(page.locator(':focus')).waitFor();
  expect(await commissions.listEntries(NOVEMBER)).toMatchObject([{ paidAt: null, netAmount: 500 }]);

  await page.keyboard.press('Control+a');
  await page.keyboard.type('120-');
  await button('تحديد كـ مدفوع').click();
  await page.getByText('تم تحديده كـ مدفوع').waitFor();
  expect(await commissions.listPayments(NOVEMBER)).toMatchObject([{ handedOver: 380 }]);
});

test('adjustments are typed down the column, as in a spreadsheet', async () => {
  await teach('هالة', 20, { name: 'فيزياء', fee: 5000 });
  await teach('سامي', 10, { name: 'كيمياء', fee: 5000 });
  await commissions.settle(NOVEMBER);
  const listed = () => commissions.listEntries(NOVEMBER);
  const [, { id = '' } = {}] = await listed();
  await commissions.updateEntry({ id, patch: { adjustment: 70 } });
  await openTab();
  const [first, second] = ['هالة', 'سامي'].map(name => card(name).getByLabel('التعديل'));
  await first?.click();
  await page.keyboard.type('50');
  ground.database.delay(300);
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('ArrowUp'); // it wasn't right
  await page.keyboard.type('500');
  await card('هالة').getByText('1,050 جنيه').waitFor(); // the 50 is saved only now
  await page.setViewportSize({ width: 1093, height: 400 }); // ends above the second
  await page.keyboard.press('ArrowDown');
  expect((await second?.boundingBox())?.y).toBeLessThan(400);
  await page.setViewportSize({ width: 1400, height: 900 });
  await page.keyboard.type('300');
  await page.keyboard.press('ArrowDown'); // there is no other
  await expect.poll(listed).toMatchObject([{ adjustment: 500 }, { adjustment: 300 }]);
});

test('a group that earns without a roll call is named if the teacher’s others were called that month', async () => {
  const groups = [
    { name: 'فيزياء', fee: 600 },
    { name: 'كيمياء', fee: 400 },
    { name: 'ليلة المراجعة', fee: 200 },
  ];
  const [physics = '', chemistry = ''] = await teach('هالة', 10, ...groups);
  await teach('سامي', 20, { name: 'كيمياء', fee: 300 }); // nobody calls his rolls
  const startedAt = new Date('2026-11-03T15:00Z');
  await make.row(schema.attendanceSessions, { groupId: physics, startedAt });
  await make.row(schema.attendanceSessions, { groupId: chemistry, startedAt, archivedAt: startedAt });
  await commissions.settle(NOVEMBER);
  await openTab();
  await page.getByText(/^.?هالة.?: 20 جنيه \(.?ليلة المراجعة.?\)$/).waitFor();
  expect(await page.getByText(/سامي.*: \d/).count()).toBe(0);
});

test.each([
  ['stays while its details are open', () => button('التفاصيل').click(), '120 جنيه'],
  ['stays while an adjustment is typed', typeAdjustment, '120 جنيه'],
  ['moves on if nobody works on it', async () => {}, 'مفيش عمولات محتسبة للفترة دي لسه.'],
])('a period that is left open over the end of a month %s', async (_, work, shown) => {
  const [groupId = ''] = await teach('هالة', 10, { name: 'فيزياء', fee: 600 });
  await commissions.settle(NOVEMBER);
  await openTab();
  await card('هالة').getByText('60 جنيه').first().waitFor();
  await work();
  await make.enrolment({ groupId, startDate: '2026-11-01' });
  await commissions.settle(NOVEMBER);
  await ground.setClock('2027-01-01T10:00Z');
  await page.getByText(shown).first().waitFor();
});

async function typeAdjustment() {
  await card('هالة').getByLabel('التعديل').click();
  await page.keyboard.type('-5');
}
