import { expect, test } from 'vitest';
import { schema } from '../../../db/client.ts';
import { startScreens } from '../../../tests/support/centre.ts';
import { makeCountedCentre } from '../../../tests/support/counted-centre.ts';
import { downloadedCsv } from '../../../tests/support/download.ts';

const { api, make, page, open, query } = await startScreens();
await makeCountedCentre(make);

const panel = page.getByRole('tabpanel');
const showTab = (name: string) => page.getByRole('tab', { name }).click();
const cardNames = () => panel.getByRole('article').getByRole('heading').allInnerTexts();
const figure = (label: string) => panel.getByRole('article').filter({ hasText: label }).locator('b').first();

async function chooseSemester(name: string) {
  await page.getByRole('combobox').filter({ hasText: 'كل الترمات' }).click();
  await page.getByRole('option', { name }).click();
}

test('groups are filtered and searched on the screen, and exported all the same', async () => {
  await open('/reports', { language: 'en' });
  await showTab('By Group');
  await expect.poll(cardNames).toEqual(['Physics A', 'Old', 'Physics B', 'Open']);
  await page.getByRole('button', { name: 'Active (3)' }).click();
  await page.getByRole('button', { name: 'In-person (3)' }).click();
  await expect.poll(cardNames).toEqual(['Physics A', 'Physics B']);
  await panel.getByRole('searchbox').fill('mona');
  await panel.getByText('0 of 4').waitFor();

  expect(await downloadedCsv(page.getByRole('button', { name: 'Export CSV' }))).toEqual({
    name: 'groups.csv',
    lines: [
      'Group,Subject,Teacher,Delivery mode,Capacity,Enrolled,Utilization,Attendance rate',
      'Physics A,Physics,Amr,offline,2,3,150%,50%',
      'Old,Biology,Mona,offline,4,1,25%,0%',
      'Physics B,Physics,Amr,offline,8,1,13%,200%',
      'Open,,,online,0,0,0%,0%',
    ],
  });
});

test('subjects and teachers show their shares, narrowed by the semester', async () => {
  await open('/reports');
  await showTab('حسب المادة');
  await panel.getByText('80% من إجمالي الطلاب').waitFor();
  await panel.getByText('أعلى 2 مواد').waitFor();
  await showTab('حسب المدرس');
  await panel.getByText('2.0').waitFor();
  await chooseSemester('Spring');
  await panel.getByText('3.0').waitFor();
});

test("a failed load keeps the figures, which can be exported, unless they are another semester's", async () => {
  await open('/reports', { language: 'en' });
  await expect.poll(() => figure('Active enrollments').innerText()).toBe('5');
  await query('alter table booking_requests rename to gone');
  try {
    await page.getByRole('button', { name: 'AR', exact: true }).click();
    await panel.getByText('تعذّر تحميل التقارير').waitFor();
    const { lines } = await downloadedCsv(page.getByRole('button', { name: 'تصدير CSV' }));
    expect(lines).toContain('التسجيلات النشطة,5');
    await chooseSemester('Winter');
    await figure('التسجيلات النشطة').waitFor({ state: 'detached' });
  } finally {
    await query('alter table gone rename to booking_requests');
  }
  await panel.getByRole('button', { name: 'تحديث' }).click();
  await expect.poll(() => figure('التسجيلات النشطة').innerText()).toBe('2');
});

test('many groups come in portions, which a search starts anew', async () => {
  for (let i = 0; i < 26; i++) await make.row(schema.groups, { name: `مراجعة ${i}` });
  await open('/reports');
  await showTab('حسب المجموعة');
  await page.getByRole('button', { name: 'عرض المزيد (6)' }).click();
  await expect.poll(cardNames).toHaveLength(30);
  await panel.getByRole('searchbox').fill('مراجعة');
  await page.getByRole('button', { name: 'عرض المزيد (2)' }).waitFor();
});

test('product sales have their own empty text and their own file', async () => {
  await open('/reports', { language: 'en' });
  await showTab('Product Sales');
  await panel.getByText('No product sales recorded yet.').waitFor();

  const product = await make.row(schema.products, { name: '=Notes', price: '12.5', currentStock: 5 });
  await api.inventory.sell({ productId: product.id, qty: 3 });
  await showTab('Overview');
  await showTab('Product Sales');
  expect(await downloadedCsv(panel.getByRole('button', { name: 'Export CSV' }))).toEqual({
    name: 'product-sales.csv',
    lines: ['Name,Units sold,Revenue', "'=Notes,3,37.50"],
  });
});
