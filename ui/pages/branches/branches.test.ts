import { expect, test } from 'vitest';
import { WEEKDAYS } from '../../../common/schedule.ts';
import { startScreens } from '../../../tests/support/centre.ts';
import { isolated } from '../../shell/display/format.ts';

const { ground, host, page, open, api, make, query, row, choose, button, pick } = await startScreens();
const switcher = page.getByTitle('الفرع', { exact: true });

test('a second branch brings the switcher, whose choice lasts until that branch is archived', async () => {
  await api.branches.create({ name: 'سموحة' }).then(({ id }) => api.branches.archive(id));
  await open('/settings?tab=branches');
  await page.getByRole('button', { name: 'فرع جديد' }).click();
  expect(await switcher.count()).toBe(0);
  await page.getByLabel('اسم الفرع').fill('مدينة نصر');
  await page.keyboard.press('Enter');

  await switcher.click();
  expect(await page.getByRole('menuitem').count()).toBe(3);
  await page.getByRole('menuitem', { name: 'مدينة نصر' }).click();
  await page.reload();
  await switcher.getByText('مدينة نصر').waitFor();

  await choose(row('سموحة'), 'استعادة');
  await choose(row('مدينة نصر'), 'أرشفة');
  await switcher.getByText('كل الفروع').waitFor();
  await choose(row('سموحة'), 'خليه الفرع الأساسي');
  await expect
    .poll(() => page.locator('td.name bdi').allInnerTexts())
    .toEqual(['سموحة', 'Main Branch', 'مدينة نصر']);
});

test('rows without a branch are shown in every branch, and editing one doesn’t change that', async () => {
  const [here, there] = [
    await api.branches.create({ name: 'شبرا' }),
    await api.branches.create({ name: 'حلوان' }),
  ];
  const booked = await make.student({ fullName: 'سارة نبيل' });
  const other = await make.student({ fullName: 'ياسين نبيل', branchId: there.id });
  const group = await make.group({ name: 'جبر', branchId: null });
  await make.group({ name: 'هندسة', branchId: there.id });
  await open('/students');
  await switcher.click();
  await page.getByRole('menuitem', { name: 'شبرا' }).click();
  await row(other.fullName).waitFor({ state: 'detached' });
  await page.getByRole('main').getByRole('searchbox').fill(other.fullName);
  await page.getByText('فيه طالب بالبيانات دي في فرع تاني').waitFor();
  await page.getByRole('main').getByRole('searchbox').fill('');

  const correct = async () => {
    await page.getByRole('dialog').getByRole('textbox').first().press('End');
    await page.keyboard.type(' ٢');
    await page.keyboard.press('Enter');
    await page.getByRole('dialog').waitFor({ state: 'detached' });
  };
  await choose(row(booked.fullName), 'تعديل');
  await correct();
  await page.goto(`${host.pageUrl}#/students/${other.id}`);
  await page.getByRole('button', { name: 'تعديل' }).click();
  await correct();
  await page.goto(`${host.pageUrl}#/groups?edit=${group.id}`);
  await correct();
  await page.getByText('جبر ٢').waitFor();
  expect(await page.getByText('هندسة').count()).toBe(0);

  const stored = await query(
    `select full_name as name, branch_id from students union all select name, branch_id from groups order by name`,
  );
  expect(stored).toEqual(
    expect.arrayContaining([
      { name: 'سارة نبيل ٢', branch_id: null },
      { name: 'ياسين نبيل ٢', branch_id: there.id },
      { name: 'جبر ٢', branch_id: null },
    ]),
  );
  await api.branches.archive(here.id);
  await api.branches.archive(there.id);
});

test('groups and students go to another branch by their forms, and a copy stays with its original', async () => {
  const [here, there] = [
    await api.branches.create({ name: 'طنطا' }),
    await api.branches.create({ name: 'بنها' }),
  ];
  const group = await make.group({ name: 'تفاضل', branchId: here.id });
  const student = await make.student({ fullName: 'مازن هاني', branchId: here.id });
  await open('/students');
  await switcher.click();
  await page.getByRole('menuitem', { name: 'طنطا' }).click();
  await choose(row(student.fullName), 'تعديل');
  await pick('الفرع', 'بنها');
  await button('تحديث').click();
  await row(student.fullName).waitFor({ state: 'detached' });

  await page.goto(`${host.pageUrl}#/groups`);
  await choose(page.getByRole('article').filter({ hasText: group.name }), 'عمل نسخة');
  for (const day of ['الأحد', 'الثلاثاء', 'السبت']) await button(day).click();
  await button('إضافة المجموعة').click();
  await page.getByText('تفاضل 2').waitFor();
  await page.goto(`${host.pageUrl}#/groups?edit=${group.id}`);
  await pick('الفرع', 'بنها');
  await button('حفظ').click();
  await page.getByRole('dialog').waitFor({ state: 'detached' }); // the page behind it has no headings until then
  await page.getByRole('heading', { name: `${group.name} ·` }).waitFor({ state: 'detached' });
  const stored = await query(
    `select full_name as name, branch_id from students union all select name, branch_id from groups`,
  );
  expect(stored).toEqual(
    expect.arrayContaining([
      { name: 'مازن هاني', branch_id: there.id },
      { name: 'تفاضل 2', branch_id: here.id },
      { name: 'تفاضل', branch_id: there.id },
    ]),
  );
  for (const { id } of [here, there]) await api.branches.archive(id);
});

test('each user of a computer has his own branch, also after a colleague has worked there', async () => {
  const [{ id }, other] = [
    await api.branches.create({ name: 'شبرا' }),
    await api.branches.create({ name: 'حلوان' }),
  ];
  const choose = async (name: string) => {
    await switcher.click();
    await page.getByRole('menuitem', { name }).click();
  };
  await open('/students');
  await choose('شبرا');
  await host.signIn('moderator@alpha.test');
  await page.reload();
  await switcher.getByText('كل الفروع').waitFor();
  await choose('حلوان');
  await host.signIn('owner@alpha.test');
  await page.reload();
  await switcher.getByText('شبرا').waitFor();
  for (const branch of [id, other.id]) await api.branches.archive(branch);
});

test('a pinned user sees his branch, has no choice, and from then on no page starts unfiltered', async () => {
  const { id } = await api.branches.create({ name: 'الدقي' });
  await query(`update "user" set branch_id = $1 where email = 'staff@alpha.test'`, [id]);
  await host.signIn('staff@alpha.test');
  await open('/profile');
  await page.getByTitle('أنت مقيّد بالفرع ده').getByText('الدقي').waitFor();
  expect(await switcher.count()).toBe(0);

  await make.student({ fullName: 'منى سمير', branchId: id });
  await page.getByRole('link', { name: 'الطلاب', exact: true }).click();
  await page.getByText('منى سمير').waitFor();
  const sent: string[] = [];
  page.on('websocket', socket => socket.on('framesent', ({ payload }) => sent.push(String(payload))));
  // While the table is locked, the user's branch can't be loaded.
  await ground.database.db.transaction(async db => {
    await db.execute('lock table branches');
    await page.reload();
    await expect.poll(() => sent.find(request => request.includes('students.list'))).toContain(id);
  });
});

test('a window that opened without the database gets the user’s branch and rights once it is back', async () => {
  await host.signIn('moderator@alpha.test');
  const { id } = await api.branches.create({ name: 'المعادي' });
  await query(`update "user" set branch_id = $1 where email = 'moderator@alpha.test'`, [id]);
  await open('/profile');
  const failed = ['[BranchContext] load failed', 'Authz init failed'].map(line =>
    page.waitForEvent('console', message => message.text().startsWith(line)),
  );
  ground.database.cut();
  await page.reload();
  await Promise.all(failed);
  ground.database.resume();

  await page.getByTitle('أنت مقيّد بالفرع ده').waitFor();
  await page.getByRole('link', { name: 'الحضور', exact: true }).waitFor();

  // The user may add a student without a branch to his own.
  const booked = await make.student({ fullName: 'ليلى سمير', branchId: null });
  await page.getByRole('link', { name: 'الطلاب', exact: true }).click();
  await choose(row(booked.fullName), 'تعديل');
  await pick('الفرع', 'المعادي');
  await page.getByRole('combobox', { name: 'الفرع' }).and(page.locator(':focus')).waitFor(); // for the next Tab
  await button('تحديث').click();
  await expect.poll(() => api.students.get(booked.id)).toMatchObject({ branchId: id });
});

test("a group's name comes with its branch wherever other branches' groups can stand beside it", async () => {
  const branch = await api.branches.create({ name: 'المعادي' });
  const { id: subjectId } = await make.subject({ name: 'كيمياء' });
  const { id: teacherId } = await make.teacher({ name: 'هبة مصطفى' });
  const group = { name: 'مجموعة السبت', subjectId, teacherId, branchId: branch.id };
  const scheduleJson = { days: [...WEEKDAYS], start_time: '10:00', end_time: '11:30', location: null };
  const { id: groupId } = await make.group({ ...group, scheduleJson });
  await make.group({ ...group, name: `${group.name} 2`, scheduleJson: { ...scheduleJson, days: [] } });
  const { studentId } = await make.enrolment({
    groupId: (await make.group({ subjectId, teacherId, branchId: branch.id })).id,
  });
  await api.bookingCodes.create({ code: 'BK-1', groupId });
  const scope = { subjectId, groupId };
  const exam = { title: 'شهر مارس', openAt: '2026-03-01T09:00Z', closeAt: '2026-03-01T10:00Z' };
  await api.exams.create({ ...scope, ...exam });
  const request = { studentName: 'ندى شريف', parentPhone: '01012345678', subjectId };
  await api.bookingRequests.create({ ...request, requestedGroupId: groupId });
  const named = new RegExp(`^${group.name} · .?${branch.name}`);
  const option = page.getByRole('option', { name: named });
  const offered = async (label: string) => {
    await page.getByRole('combobox', { name: label }).click();
    await option.click();
  };

  await open('/bookings');
  await page.getByRole('main').getByRole('searchbox').fill(branch.name);
  await page.getByText('لا توجد نتائج').waitFor(); // a student can be called like a branch
  await button('إضافة حجز').click();
  await pick('المادة', 'كيمياء');
  await pick('المدرس', 'هبة مصطفى');
  await offered('المجموعة');

  await open(`/students/${studentId}?tab=subjects`);
  await button('نقل').click();
  await page
    .getByRole('dialog')
    .getByText(`· ${isolated(branch.name)}`)
    .waitFor();
  await offered('المجموعة');

  await open('/booking-codes');
  await row('BK-1').getByText(branch.name).waitFor();
  await open('/exams');
  await row(exam.title).getByText(branch.name).waitFor();
  await open('/booking-requests');
  await row(request.studentName).getByText(branch.name).waitFor();
  await open('/booking-codes');
  await button('إنشاء كود').click();
  await pick('المدرس', 'هبة مصطفى');
  await pick('المادة', 'كيمياء');
  const choice = page.getByRole('combobox', { name: 'المجموعة' });
  await choice.click();
  await page.keyboard.type(group.name);
  await page.keyboard.press('Tab');
  await choice.getByText(named).waitFor();

  await open('/attendance');
  await button('بدء جلسة').click();
  await offered('المجموعة');
  await page.getByRole('dialog').getByRole('button', { name: 'ابدأ', exact: true }).click();
  const hint = page.getByText(/^.?هبة مصطفى.? · .?المعادي/);
  await expect.poll(() => hint.count()).toBe(2); // in the list, and above the roll

  await open('/schedule');
  await page.locator('.lesson-event').filter({ hasText: group.name }).first().click();
  await page.getByRole('heading', { name: named }).waitFor();
  await button('إلغاء الحصة').click();
  await page.getByRole('dialog', { name: 'إلغاء الحصة' }).getByText(named).waitFor();
  await api.branches.archive(branch.id);
});
