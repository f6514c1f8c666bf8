import { expect, test } from 'vitest';
import { startScreens } from '../../../tests/support/centre.ts';

const { page, open, api, button } = await startScreens();
const warning = page.getByText('محدش هيعرف يحجز');

test('beside the booking link, staff are warned if families need a code and there is none', async () => {
  await open('/bookings');
  await warning.waitFor();
  await page.getByRole('link', { name: 'اقفل الأكواد' }).click();
  await page.getByRole('switch', { name: 'كود' }).click();
  await button('حفظ الإعدادات').click();
  await page.getByText('تم حفظ').first().waitFor();
  await page.getByRole('link', { name: 'الحجوزات', exact: true }).click();
  await page.getByText('رابط الحجز').waitFor();
  expect(await warning.count()).toBe(0);

  await api.formConfig.save({ config: {} });
  await open('/settings');
  await warning.waitFor();
  const { id } = await api.bookingCodes.create({ code: 'BK-1' });
  await page.getByRole('link', { name: 'الحجوزات', exact: true }).click();
  await page.getByText('رابط الحجز').waitFor();
  expect(await warning.count()).toBe(0);
  await api.bookingCodes.disable(id);
  await page.getByRole('link', { name: 'الحجوزات', exact: true }).click();
  await warning.waitFor();
});

test('whoever makes codes while the form takes none reads it', async () => {
  await api.bookingCodes.create({ code: 'BK-2' });
  await api.formConfig.save({ config: { paymentSettings: { bookingCodeEnabled: false } } });
  await open('/booking-codes');
  await page.getByText('اللي هيشتري كود مش هيعرف يحجز بيه').waitFor();
  await page.getByRole('link', { name: 'افتح نموذج الحجز' }).click();
  await page.getByRole('switch', { name: 'كود' }).waitFor();
});
