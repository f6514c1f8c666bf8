import { expect, onTestFinished, test } from 'vitest';
import { startScreens } from '../../../tests/support/centre.ts';
import { supportRelativeTime } from './relative-time.ts';

const { ground, host, page, open, query } = await startScreens();
const button = (name: string) => page.getByRole('button', { name });

test('a ticket is opened, answered and closed, and no typed text is lost on the way', async () => {
  await open('/semesters');
  await button('الدعم الفنى').click();
  await page.getByText('لسه مفتحتش أي تذكرة.').waitFor();
  await button('تذكرة جديدة').first().click();
  await page.getByLabel('الموضوع').fill(' الإيميل مش بيوصل ');
  await page.getByLabel('اشرح المشكلة').fill('  ');
  expect(await button('إرسال التذكرة').isDisabled()).toBe(true);
  await page.getByLabel('اشرح المشكلة').fill('من إمبارح');
  await page.getByRole('link', { name: 'المجموعات' }).click();
  await button('كمّل كتابة').and(page.locator(':focus')).waitFor();
  await page.keyboard.press('Enter');
  await page.getByLabel('اشرح المشكلة').and(page.locator(':focus')).waitFor();
  await button('رجوع للتذاكر').click();
  await button('تذكرة جديدة').first().click();

  ground.control.answer('tickets-create', { body: {} });
  await button('إرسال التذكرة').click();
  await page.getByText('مقدرناش نبعت التذكرة').waitFor();
  ground.control.answer('tickets-create', null);
  await button('إرسال التذكرة').click();
  await page.getByRole('article').getByText('فريق دعم Morvelo').waitFor();

  await page.getByLabel('اكتب ردّك').fill('لسه زي ما هو');
  await button('رجوع للتذاكر').click();
  await page.getByRole('listitem').getByText('الإيميل مش بيوصل').click();
  ground.control.answer('tickets-reply', { status: 502 });
  await button('إرسال الرد').click();
  await page.getByText('مقدرناش نبعت الرد').waitFor();
  ground.control.answer('tickets-reply', null);
  await button('إرسال الرد').click();
  await page.getByRole('article').getByText('لسه زي ما هو').waitFor();
  expect(await page.getByLabel('اكتب ردّك').and(page.locator(':focus')).inputValue()).toBe('');

  await button('قفل التذكرة').click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'قفل التذكرة' }).click();
  await page.getByText('التذكرة دي اتقفلت').waitFor();
  expect(await page.getByLabel('اكتب ردّك').count()).toBe(0);
  await button('رجوع للتذاكر').click();
  await page.getByRole('listitem').getByText('مقفولة').waitFor();
  expect(await query('select subject from support_tickets')).toEqual([{ subject: 'الإيميل مش بيوصل' }]);
});

test('an answer that comes in the night is unread in the morning, until the button that counts it is pressed', async () => {
  const { api } = host;
  const { ticketId } = await api.support.create({ subject: 'الطابعة', body: 'مش شغالة' });
  await open('/support');
  await page.getByRole('listitem').getByText('الطابعة').click();
  await page.getByRole('article').getByText('مش شغالة').waitFor();
  await query('update support_tickets set unread_by_customer = true where id = $1', [ticketId]);

  const lists = () => ground.control.requests.filter(({ name }) => name === 'tickets-list').length;
  const before = lists();
  await ground.setClock(new Date(Date.now() + 86_400_000));
  onTestFinished(() => ground.setClock(null));
  await expect.poll(lists).toBeGreaterThan(before); // what is open has been loaded again
  expect(await api.support.getUnreadCount()).toMatchObject({ unread: 1 });

  await button('الدعم الفنى').click();
  await expect.poll(() => api.support.getUnreadCount()).toMatchObject({ unread: 0 });

  await query('update support_tickets set unread_by_customer = true where id = $1', [ticketId]);
  await page.emulateMedia({ reducedMotion: 'no-preference' }); // the page that is left stays until it has faded out
  onTestFinished(() => page.emulateMedia({ reducedMotion: 'reduce' }));
  await page.getByRole('link', { name: 'المواد' }).click();
  await page.getByRole('heading', { name: 'المواد', exact: true }).waitFor();
  await expect.poll(() => page.getByRole('main').count()).toBe(1);
  expect(await api.support.getUnreadCount()).toMatchObject({ unread: 1 });
});

test('a list that fails says so, and the header counts at its next focus', async () => {
  ground.control.answer('tickets-list', { body: { tickets: [] } });
  await open('/support', { language: 'en' });
  await page.getByText("You haven't opened").waitFor();
  await button('New ticket').first().click();
  await page.getByLabel('Subject', { exact: true }).fill('E-mail');
  await page.getByLabel('Describe the issue').fill('Nothing arrives');
  ground.control.answer('tickets-list', { status: 502 });
  await button('Submit ticket').click();
  await page.getByRole('article').first().waitFor();
  await button('Back to tickets').click();
  await page.getByRole('alert').getByText('Could not load tickets. Try again.').waitFor();
  expect(await page.getByText("You haven't opened").count()).toBe(0);

  ground.control.answer('tickets-list', { body: { tickets: Array(12).fill({ unreadByCustomer: true }) } });
  await expect
    .poll(async () => {
      await page.evaluate(() => dispatchEvent(new Event('focus')));
      return button('Support').textContent();
    })
    .toBe('Support9+');
});

test.each([
  ['03-10T11:59:55', '1m ago'],
  ['03-10T11:00:20', '60m ago'],
  ['03-09T12:20', '24h ago'],
  ['02-10T12:00', '28d ago'],
  ['01-05T12:00', '1/5/2026'],
])('at noon on 10 March, %s reads %s', (instant, written) => {
  expect(supportRelativeTime(`2026-${instant}`, 'en', Date.parse('2026-03-10T12:00'))).toBe(written);
});
