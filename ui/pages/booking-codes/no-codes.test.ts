import { expect, test } from 'vitest';
import { startScreens } from '../../../tests/support/centre.ts';

const { page, open, api, button } = await startScreens();
const warning = page.getByText('محدش هيعرف يحجز');

test('who hands the booking link out reads that families need a code, until there is one or none is asked for', async () => {
  await open('/bookings');
  await warning.waitFor();
  await page.getByRole('link', { name: 'اقفل الأكواد' }).click();
  await button('اقفل الأكواد').click();
  await page.getByText('تم حفظ').first().waitFor();
  await warning.waitFor({ state: 'detached' });
  expect(await api.formConfig.get()).toMatchObject({ paymentSettings: { bookingCodeEnabled: false } });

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
