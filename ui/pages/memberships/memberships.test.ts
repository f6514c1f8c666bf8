/*
 * Drives the membership screens through a browser page, and uses `api` to prepare data and to
 * check what was stored. The tests share one environment and run in order, so earlier tiers and
 * students remain: the test of a large centre needs the tier "Picked" from a test before it.
 * Several tests also rely on their new tier having the highest rank so far, because the dialogs
 * then preselect it.
 */
import { expect, test } from 'vitest';
import { startScreens } from '../../../tests/support/centre.ts';

/**
 * Expected expiry dates are counted from this fixed clock, in Cairo time.
 */
const { api, ground, make, query, page, open, dialog, button } = await startScreens({
  clock: '2026-12-20T10:15+02:00',
  timeZone: 'Africa/Cairo',
});

test('a tier is made, filled with students, archived and restored', async () => {
  await make.student({ fullName: 'أحمد سمير' });
  // With no phone of her own, this student must be listed with her parent's number, which is
  // awaited below.
  await make.student({ fullName: 'منى عادل', phone: null, parentPhone: '01012345678' });
  await open('/memberships');
  await button('شريحة جديدة').first().click();
  // This is the Arabic name. The required one is still empty, so the first save must show the
  // error.
  await dialog.getByPlaceholder('ذهبي').fill('برونزي');
  await button('حفظ').click();
  await page.getByText('اسم الشريحة مطلوب.').waitFor();
  await dialog.getByPlaceholder('Gold').fill('Bronze');
  await dialog.getByLabel('خصم المنتجات').fill('15');
  await button('حفظ').click();
  await page.getByText('خصم 15% على المنتجات').waitFor();

  await button('برونزي').click();
  await button('إضافة طلبة').click();
  await dialog.getByText('01012345678').waitFor();
  await dialog.getByText('منى عادل').click();
  // Typed without the hamza, the search must still find the name that is spelled with it. The
  // student picked before the search must stay picked, so the button then counts 2.
  await dialog.getByRole('searchbox').fill('احمد');
  await dialog.getByText('أحمد سمير').click();
  await button('تخصيص لـ 2 طالب').click();
  await page.getByText('2 تم إضافتهم').waitFor();
  await page.getByRole('link', { name: 'منى عادل' }).waitFor();

  await button('رجوع للشرائح').click();
  await button('إجراءات').click();
  await page.getByRole('menuitem', { name: 'أرشفة' }).click();
  await page.getByRole('alertdialog', { name: 'أرشفة الشريحة "Bronze"؟' }).waitFor();
  await button('أرشفة').click();
  // The only tier is archived now, so the list reads as empty until the switch shows archived
  // tiers.
  await page.getByText('لسه مفيش شرائح').waitFor();
  await page.getByRole('switch').click();
  await button('إجراءات').click();
  // No name is given because a click needs exactly one match: the menu of an archived tier has a
  // single item.
  await page.getByRole('menuitem').click();
  // `TierRow` renders the name as a button only for an active tier, so finding it proves the
  // restore.
  await button('برونزي').waitFor();
});

test('a membership is sold at the desk, and its receipt is one page in either language', async () => {
  await api.memberships.createTier({
    name: 'Gold',
    rank: 9,
    entryMode: 'paid',
    priceEgp: 600,
    durationDays: 90,
  });
  const { id: studentId } = await make.student();
  const profile = `/students/${studentId}?tab=membership`;
  await open(profile);
  await button('تخصيص شريحة').click();
  await dialog.getByLabel('المرجع').fill('R-17');
  await button('تسجيل البيع').click();
  await page.getByText('600 EGP · cash · R-17').waitFor();
  // 90 days from 20 December are 11 in December, 31 in January, 28 in February and 20 in March.
  // The membership lasts to the end of that day in Cairo.
  expect(await api.memberships.getStudentMembership(studentId)).toMatchObject({
    membership: { expiresAt: new Date('2027-03-20T23:59:59.999+02:00') },
  });

  // The held tier is preselected again. The dialog must explain how to renew, hide the payment
  // fields and block the submit button.
  await button('تغيير الشريحة').click();
  await dialog.getByText('الغي العضوية الأول، وبعدين بيع الشريحة من جديد').waitFor();
  expect(await dialog.getByLabel('المرجع').count()).toBe(0);
  expect(await button('تغيير').isDisabled()).toBe(true);

  // Arabic has to come last, because the steps after the loop look for Arabic buttons.
  for (const [language, print, total] of [
    ['en', 'Print receipt', '600 EGP'],
    ['ar', 'طباعة الإيصال', '600 جنيه'],
  ] as const) {
    await open(profile, { language });
    await button(print).click();
    await dialog.getByText(total).waitFor();
    // `latin1` maps every byte to one character, so the binary PDF can be searched as text. The
    // `\b` keeps `/Type /Pages`, the page tree, out of the count.
    expect((await page.pdf({ format: 'A5' })).toString('latin1').match(/\/Type \/Page\b/g)).toHaveLength(1);
  }

  await button('إغلاق').click();
  await button('إلغاء العضوية').click();
  const reason = dialog.getByLabel('السبب');
  // The typed reason must survive leaving the dialog and opening it again.
  await reason.pressSequentially('سافر');
  await dialog.getByRole('button', { name: 'رجوع' }).click();
  await button('إلغاء العضوية').click();
  expect(await reason.inputValue()).toBe('سافر');
  // Scoped to the dialog, since the button on the page behind it has the same name.
  await dialog.getByRole('button', { name: 'إلغاء العضوية' }).click();
  await page.getByText('مفيش عضوية نشطة').waitFor();
});

test('a change of tier says that it ends a membership that was paid for', async () => {
  const { id: tierId } = await api.memberships.createTier({ name: 'Month', rank: 5, entryMode: 'paid' });
  await api.memberships.createTier({ name: 'Year', rank: 10 });
  // Both students hold the same paid tier, so only the recorded payment can make the difference in
  // the warning.
  for (const payment of [null, { amountEgp: 300 }]) {
    const { id: studentId } = await make.student();
    await api.memberships.assignTier({ studentId, tierId, payment });
    await open(`/students/${studentId}?tab=membership`);
    await button('تغيير الشريحة').click();
    // `count()` doesn't wait, so the dialog must have its content before the warning is counted.
    await dialog.getByText('Year').first().waitFor();
    const ending = dialog.getByText('العضوية الحالية مدفوعة، وهتنتهي بالتغيير ده.');
    expect(await ending.count()).toBe(payment ? 1 : 0);
  }
});

test("a group's active members get the best tier in one batch", async () => {
  const tier = await api.memberships.createTier({ name: 'Top', rank: 20 });
  const { groupId, studentId } = await make.enrolment();
  // A cancelled enrolment in the same group must not be counted, hence 1 student on the button
  // below.
  await make.enrolment({ groupId, status: 'cancelled' });
  await open('/groups');
  await button('عرض قائمة').click();
  await button('إجراءات').click();
  await page.getByRole('menuitem', { name: 'تخصيص شريحة عضوية' }).click();
  await button('تخصيص لـ 1 طالب').click();
  await page.getByText('1 تم إضافتهم').waitFor();
  expect(await api.memberships.listMembers(tier.id)).toMatchObject([{ studentId }]);
});

test('picked students keep their batch through a lost database, and leave select mode with their tier', async () => {
  const tier = await api.memberships.createTier({ name: 'Picked', rank: 30 });
  // Ranked just below "Picked", so that "Picked" is the preselected tier. One of the two students
  // holds this one, with a payment.
  const other = await api.memberships.createTier({ name: 'Old', rank: 29, entryMode: 'paid' });
  const [student] = await Promise.all(['زياد نبيل', 'زياد فؤاد'].map(fullName => make.student({ fullName })));
  await api.memberships.assignTier({
    studentId: `${student?.id}`,
    tierId: other.id,
    payment: { amountEgp: 600 },
  });
  await open('/students');
  await page.getByRole('searchbox').fill('زياد');
  await button('تحديد').click();
  await page.getByRole('checkbox', { name: 'تحديد كل اللي في الصفحة دي' }).click();
  await button('تخصيص شريحة').click();
  await dialog.getByText('Picked').first().waitFor();
  // The warning must name the tier with its count of 1 and say that 1 of the memberships was paid
  // for.
  await dialog.getByText(/من اللي اخترتهم على شريحة تانية.*Old.* \(1\).*مدفوعة: 1/).waitFor();
  await dialog.getByRole('textbox').fill('أوائل');

  // The first save must fail and leave the dialog as it was. `finally` brings the database back
  // even if the error never shows, so that later tests can still run.
  ground.database.cut();
  await button('تخصيص لـ 2 طالب').click();
  await page
    .getByText('خطأ في الاتصال')
    .waitFor()
    .finally(() => ground.database.resume());
  await button('تخصيص لـ 2 طالب').click();
  await button('تحديد').waitFor();
  // Both members carry the notes typed before the cut, which proves that the second attempt sent
  // the same batch.
  const member = { membership: { notes: 'أوائل' } };
  expect(await api.memberships.listMembers(tier.id)).toMatchObject([member, member]);
});

test('a tier that is typed while the tiers still load is the one that is given', async () => {
  const silver = await api.memberships.createTier({ name: 'Silver II', rank: 3 });
  const { id: studentId } = await make.student({ fullName: 'ليان' });
  await open('/students');
  await page.getByRole('searchbox').fill('ليان');
  await button('تحديد').click();
  await page.getByRole('checkbox', { name: 'تحديد كل اللي في الصفحة دي' }).click();
  // Pausing the database keeps the tiers loading while the keys are typed.
  ground.database.pause();
  await button('تخصيص شريحة').click();
  // `keyboard.type` writes to whatever has focus, so the combobox must have it first.
  await dialog.getByRole('combobox').and(page.locator(':focus')).waitFor();
  await page.keyboard.type('sil');
  ground.database.resume();
  await page.getByRole('option', { name: 'Silver II' }).waitFor();
  await page.keyboard.press('Enter');
  await button('تخصيص لـ 1 طالب').click();
  await button('تحديد').waitFor();
  expect(await api.memberships.listMembers(silver.id)).toMatchObject([{ studentId }]);
});

test('a large centre is led from a tier to the selection among all students', async () => {
  // One statement adds 500 students to the tenant that owns "Picked". Together with those of
  // earlier tests they exceed the 500 that the dialog lists.
  await query(`insert into students (tenant_id, full_name)
    select tenant_id, 'تلميذ ' || n from membership_tiers, generate_series(1, 500) n where name = 'Picked'`);
  await open('/memberships');
  await button('Picked').click();
  await button('إضافة طلبة').click();
  await dialog.getByText('دول أول 500 طالب بالاسم بس').waitFor();
  await page.getByRole('link', { name: 'اختار من صفحة الطلاب' }).click();
  await page.getByRole('checkbox', { name: 'تحديد كل اللي في الصفحة دي' }).waitFor();
});

test('a membership gives its discount to the end of its last day', async () => {
  const { id: productId } = await api.inventory.createProduct({
    name: 'Notes',
    price: 100,
    trackStock: false,
  });
  await api.memberships.createTier({ name: 'Short', rank: 40, discountProductsPercent: 10 });
  const { id: studentId } = await make.student();
  await open(`/students/${studentId}?tab=membership`);
  await button('تخصيص شريحة').click();
  // A year before the clock's date, so the form must refuse it.
  await dialog.getByLabel('تاريخ الانتهاء').fill('2025-12-26');
  await button('تخصيص').click();
  await page.getByText('هتنتهي قبل النهارده').waitFor();
  await dialog.getByLabel('تاريخ الانتهاء').fill('2026-12-26');
  await button('تخصيص').click();
  await page.getByText('تم تخصيص الشريحة.').waitFor();

  // Moves the clock, then makes a real sale, so the price is the one charged at that moment.
  const priceAt = async (instant: string) => {
    await ground.setClock(instant);
    return (await api.inventory.sell({ productId, studentId, qty: 1 })).total;
  };
  // 10% off 100 gives 90.00 an hour before midnight, and the full price returns as the next day
  // starts.
  expect(await priceAt('2026-12-26T23:00+02:00')).toBe('90.00');
  expect(await priceAt('2026-12-27T00:00+02:00')).toBe('100.00');
});
