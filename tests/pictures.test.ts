import { expect, test } from 'vitest';
import { startScreens } from './support/centre.ts';
import { tryPictures } from './support/pictures.ts';

const { api, make, page, open, button, dialog } = await startScreens();

const toast = page.locator('[data-sonner-toast]');
/** Clicks in the page, since on a slow machine a toast can disappear before the mouse has reached it. */
const closeToasts = () =>
  expect
    .poll(async () => {
      await toast.locator('[data-close-button]').evaluateAll(marks => {
        for (const mark of marks) (mark as HTMLElement).click();
      });
      return toast.count();
    })
    .toBe(0);

test('a teacher keeps the old photo until there is another that can be shown', async () => {
  const { id } = await make.teacher({
    email: 'hala@alpha.test',
    phone: '01001234567',
    specialization: 'فيزياء',
  });
  await open(`/teachers/${id}`);
  const photo = async () => (await api.teachers.get(id))?.imagePath ?? '';
  const change = async () => {
    await button('تعديل').click();
    return dialog.locator('[type=file]');
  };
  await (await change()).setInputFiles('ui/public/teacher-avatars/Female 1.webp');
  await button('تحديث').click();
  await expect.poll(photo).toMatch(/webp$/);
  const old = await photo();

  const picker = await change();
  const preview = dialog.getByAltText('معاينة');
  await tryPictures(page, { picker, preview, refusal: toast.first(), takeBack: closeToasts });
  expect(await photo()).toBe(old);
  await button('تحديث').click();
  await expect.poll(photo).toMatch(/jpg$/);
});

test('a question takes only drawings that students will see', async () => {
  const bank = await api.questionBanks.create({ name: 'رسومات' });
  await api.bankQuestions.create(bank.id, { questionType: 'essay', questionTextAr: 'سؤال' });
  await open(`/question-banks/${bank.id}`);
  const card = page.locator('[data-q-id]');
  const remove = card.getByRole('button', { name: 'شيل الصورة' });
  await tryPictures(page, {
    picker: card.locator('[type=file]'),
    preview: card.locator('img'),
    refusal: toast.first(),
    async takeBack() {
      await closeToasts();
      if (await remove.count()) await remove.click({ delay: 300 }); // sooner, it counts as a double click
      await card.locator('[type=file]').waitFor({ state: 'attached' });
    },
  });
});
