import { expect, test } from 'vitest';
import { startScreens } from '../../../tests/support/centre.ts';

const { page, open, api, make, button } = await startScreens();

test('only codes that contain the search are selected and deleted together', async () => {
  for (const name of ['أحمد محمد', 'أحمد سيد محمد']) {
    const { id: teacherId } = await make.teacher({ name });
    const { id: groupId } = await make.group({ teacherId });
    await api.bookingCodes.create({ code: name, groupId });
  }
  await open('/booking-codes');
  await page.getByText('الأكواد (2)').waitFor();
  await page.getByRole('main').getByRole('searchbox').fill('احمد محمد');
  await page.getByText('الأكواد (1)').waitFor();
  await page.getByRole('checkbox').first().click();
  await button('حذف المحدد').click();
  await page.getByText('لا توجد نتائج').waitFor();
  expect(await api.bookingCodes.list()).toMatchObject([{ code: 'أحمد سيد محمد' }]);
});
