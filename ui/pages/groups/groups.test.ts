import type { Locator } from 'playwright-core';
import { afterEach, expect, onTestFinished, test } from 'vitest';
import { addDays, today } from '../../../common/day.ts';
import { weekdayOf } from '../../../common/schedule.ts';
import { schema } from '../../../db/client.ts';
import { ALPHA, startScreens } from '../../../tests/support/centre.ts';
import { isolated } from '../../shell/display/format.ts';

const { ground, api, page, open, make, query, dialog, pick, choose } = await startScreens();

afterEach(async () => {
  await query('truncate groups, students, teachers, subjects, semesters cascade');
  await query('delete from branches where not is_default');
});

const cards = page.getByRole('article');
const card = (name: string) =>
  cards.filter({ has: page.getByRole('heading', { name, exact: true }).first() });
const inBranch = (name: string, branch: string) => card(`${name} · ${isolated(branch)}`);
const press = (name: string) => page.getByRole('button', { name, exact: true }).first().click();
const told = (text: string) => page.locator('.toast').getByText(text).waitFor();

type Named = { name: string };

async function fillForm(semester: Named, subject: Named, teacher: Named) {
  await press('إضافة مجموعة');
  await dialog.getByLabel('اسم المجموعة').fill('فيزياء');
  await pick('الترم', semester.name);
  await pick('المادة', subject.name);
  await pick('المدرس', teacher.name);
  await press('الثلاثاء');
  await dialog.getByLabel('الثلاثاء: وقت البداية').fill('17:00');
  await dialog.getByLabel('الثلاثاء: وقت النهاية').fill('19:00');
}

test('a group is formed once its hour is free, and copied to another day', async () => {
  const [teacher, subject, semester] = [await make.teacher(), await make.subject(), await make.semester()];
  const taught = { teacherId: teacher.id, subjectId: subject.id, semesterId: semester.id };
  const filled = await make.group({ name: 'كيمياء', ...taught, capacity: 1, status: 'inactive' });
  await make.enrolment({ groupId: filled.id });
  await open('/groups');
  await card('كيمياء').getByText('نشط', { exact: true }).waitFor();
  await fillForm(semester, subject, teacher);
  await press('الأحد');
  await press('إضافة المجموعة');
  await told('تعارض مع مجموعة "\u2068كيمياء\u2069" يوم الثلاثاء (\u200e16:00-\u206017:30)');
  const end = dialog.getByLabel('الثلاثاء: وقت النهاية');
  await end.fill('15:00');
  await press('إضافة المجموعة');
  await end.and(page.locator('[aria-invalid=true]:focus')).waitFor();
  await dialog.getByLabel('الثلاثاء: وقت البداية').fill('8');
  await end.fill('10');
  await page.getByRole('button', { name: '08:00؟' }).dblclick();
  await expect.poll(() => end.inputValue()).toBe('10:00'); // not 22:00
  await end.fill('19:00');
  await dialog.getByLabel('الثلاثاء: وقت البداية').fill('17:30');
  await page.keyboard.press('Enter');
  for (const text of ['الثلاثاء', '17:30–19:00', 'الأحد', '17:00–19:00'])
    await card('فيزياء').getByText(text, { exact: true }).waitFor();

  await choose(card('فيزياء'), 'عمل نسخة');
  expect(await dialog.getByLabel('اسم المجموعة').inputValue()).toBe('فيزياء 2');
  for (const day of ['الخميس', 'الثلاثاء', 'الأحد']) await press(day);
  await dialog.getByLabel('اسم المجموعة').press('Enter');
  await card('فيزياء 2').getByText('الخميس').waitFor();
});

test('a group is archived, restored and deleted', async () => {
  await make.group({ name: 'فيزياء' });
  await make.group({ name: 'فيزياء 2' });
  await open('/groups');
  await choose(card('فيزياء 2'), 'أرشفة');
  await card('فيزياء 2').waitFor({ state: 'detached' });
  await press('المؤرشفة');
  await press('استعادة');
  await card('فيزياء 2').getByText('مابقاش في الأرشيف').waitFor();
  await press('رجوع للمجموعات');
  await choose(card('فيزياء 2'), 'حذف');
  await press('حذف');
  await expect.poll(() => cards.getByRole('heading').allInnerTexts()).toEqual(['فيزياء']);
});

test('before an empty group is deleted, its old bookings and waiting requests are counted, and Enter keeps it', async () => {
  const { id: groupId } = await make.group({ name: 'سبت 4' });
  await make.enrolment({ groupId, status: 'cancelled' });
  await make.row(schema.bookingRequests, {
    studentName: 'ندى',
    parentPhone: '+201212345670',
    requestedGroupId: groupId,
  });
  await open('/groups');
  await choose(card('سبت 4'), 'حذف');
  const question = page.getByRole('alertdialog');
  await question.getByText('وطلباتها (2) هتتمسح معاها').waitFor();
  await question.locator('button:focus', { hasText: 'إلغاء' }).waitFor();
});

test('whoever archives a group whose lessons would go on hears of its students', async () => {
  const [last, goesOn] = [
    await make.semester({ endDate: addDays(today(), 6) }),
    await make.semester({ endDate: addDays(today(), 7) }),
  ];
  for (const [name, { id: semesterId }] of [
    ['أولى', last],
    ['تانية', goesOn],
    ['تالتة', goesOn],
  ] as const)
    await make.enrolment({ groupId: (await make.group({ name, semesterId })).id });
  await open('/groups');
  await choose(card('أولى'), 'أرشفة');
  await told('تمت الأرشفة');
  await choose(card('تانية'), 'أرشفة');
  await told(`${isolated('تانية')} اتأرشفت`);
  await choose(card('تالتة'), 'تعديل');
  await pick('الحالة', 'غير نشطة');
  await press('حفظ');
  await told(`${isolated('تالتة')} اتأرشفت`);
  await page.locator('.toast', { hasText: 'تالتة' }).getByRole('button', { name: 'طلابها' }).click();
  await page.getByText('حجوزات: تالتة').waitFor();
});

test('a group whose hour was given away is restored knowingly, and then hinders no edit of either', async () => {
  const [teacher, semester] = [await make.teacher(), await make.semester()];
  const taught = { teacherId: teacher.id, semesterId: semester.id };
  const { id: groupId } = await make.group({ name: 'فيزياء', ...taught });
  await make.enrolment({ groupId, status: 'cancelled' });
  await make.group({ name: 'كيمياء', ...taught, status: 'inactive', archivedAt: new Date() });
  const clash =
    'تعارض مع مجموعة "\u2068فيزياء\u2069" يوم السبت، الثلاثاء (\u200e16:00-\u206017:30) · مابقاش فيها طلاب';
  await open('/bookings/archive');
  await choose(card('كيمياء'), 'استعادة');
  await page.getByRole('alertdialog').getByText(clash).waitFor();
  await page.keyboard.press('Escape');
  await open('/groups/archive');
  await press('استعادة');
  await page.getByRole('alertdialog').getByText(clash).waitFor();
  await page.getByRole('alertdialog').getByRole('button', { name: 'استعادة' }).click();
  await card('كيمياء').getByText('مابقاش في الأرشيف').waitFor();

  await press('رجوع للمجموعات');
  await choose(card('فيزياء'), 'تعديل');
  await dialog.getByLabel('اسم المجموعة').fill('جبر');
  await page.keyboard.press('Enter');
  await choose(card('جبر'), 'تعديل');
  await dialog.getByLabel('السبت: وقت البداية').fill('15:00');
  expect(await dialog.getByLabel('السبت: وقت النهاية').inputValue()).toBe('16:30'); // as long as before
  await page.keyboard.press('Enter');
  await told('تعارض مع مجموعة "\u2068كيمياء\u2069" يوم السبت (\u200e16:00-\u206017:30)');
});

test("a link opens a group's form once, and its students bound capacity and deletion", async () => {
  const { id: groupId } = await make.group({ name: 'أحياء', capacity: 2 });
  await make.enrolment({ groupId });
  await make.enrolment({ groupId });
  await open(`/groups?edit=${groupId}`);
  const capacity = dialog.getByLabel('السعة');
  await capacity.fill('1');
  await capacity.press('Enter');
  await told('السعة مينفعش تقل عن عدد الطلاب الحاليين (2)');
  await capacity.fill('3');
  await capacity.press('Enter');
  await card('أحياء').getByText('2/3').waitFor();
  await choose(card('أحياء'), 'حذف');
  await told('المجموعة فيها طلاب نشطين');
  expect(await dialog.count()).toBe(0);
});

test.each([
  ['overfull', 1],
  ['without a limit', 0],
])('a group that is %s takes a new name', async (_, capacity) => {
  const { id: groupId } = await make.group({ name: 'جبر', capacity });
  await make.enrolment({ groupId });
  await make.enrolment({ groupId });
  await open(`/groups?edit=${groupId}`);
  await dialog.getByLabel('اسم المجموعة').fill('هندسة');
  await page.keyboard.press('Enter');
  await card('هندسة').getByText(`2/${capacity}`).waitFor();
});

test('a filter narrows the list until its last group is gone, and the chosen view is kept', async () => {
  const teacher = await make.teacher({ name: 'هالة منصور' });
  await make.group({ name: 'لغات', teacherId: teacher.id });
  await make.group({ name: 'بنات', gender: 'female' });
  await open('/groups');
  await pick('تصفية حسب المدرس', teacher.name);
  await card('بنات').waitFor({ state: 'detached' });
  await choose(card('لغات'), 'أرشفة');
  await card('بنات').waitFor();
  await press('عرض قائمة');
  await page.reload();
  await page.getByRole('row', { name: 'بنات' }).waitFor();
});

test('students are found page by page or by search, and one who is refused a seat is registered only once', async () => {
  await make.group({ name: 'جبر', capacity: 1 });
  await make.student({ fullName: 'سلمى الأقدم' });
  for (let n = 0; n < 8; n++) await make.student();
  await open('/groups');
  await choose(card('جبر'), 'إضافة طالب');
  await dialog.getByLabel('ابحث عن طالب').and(page.locator(':focus')).waitFor();
  await press('اعرض 8 كمان');
  await dialog.getByText('سلمى الأقدم').waitFor();
  await query(
    `insert into students (tenant_id, full_name) select $1, 'محمد ' || n from generate_series(1, 16) n`,
    [ALPHA],
  );
  await dialog.getByLabel('ابحث عن طالب').fill('محمد');
  await dialog.getByText('دول أحدث 15 طالب بس').waitFor();
  await dialog.getByLabel('ابحث عن طالب').fill('الأقدم');
  await expect.poll(() => dialog.getByRole('listitem').count()).toBe(1);
  await page.keyboard.press('Tab');
  await page.keyboard.press('Enter');
  await card('جبر').getByText('المجموعة كاملة العدد').waitFor();

  await press('إضافة طالب');
  await press('طالب جديد');
  await page.keyboard.type('عمر حسام');
  await dialog.getByLabel('إيميل الطالب').fill('mona@gmail');
  await page.keyboard.press('Enter');
  await dialog.getByText('صيغة البريد الإلكتروني غير صحيحة').waitFor();
  await dialog.locator('[aria-invalid=true]:focus').fill('');
  await page.keyboard.press('Enter');
  await dialog.getByRole('alert').getByText('المجموعة كاملة العدد.').waitFor();
  await query('update groups set capacity = 2');
  await page.keyboard.press('Enter');
  await card('جبر').getByText('2/2').waitFor();
  expect(await query(`select phone from students where full_name = 'عمر حسام'`)).toEqual([{ phone: null }]);
});

test('a new student whose gender the group does not take is refused before he is registered', async () => {
  await make.group({ name: 'بنات', gender: 'female' });
  const { fullName } = await make.student({ gender: 'male' });
  await open('/groups');
  await choose(card('بنات'), 'إضافة طالب');
  await dialog.getByRole('listitem').filter({ hasText: fullName }).getByRole('button').click();
  await dialog.getByRole('alert').getByText('عدّله من صفحة الطالب').waitFor();

  await press('طالب جديد');
  await page.keyboard.type('ملك حسن');
  await pick('النوع', 'ذكر');
  await press('تسجيل وإضافة');
  await dialog.getByRole('alert').getByText('مش بتقبل نوع الطالب ده').waitFor();
  await dialog.locator('[aria-invalid=true]:focus').waitFor();
  await pick('النوع', 'أنثى');
  await press('تسجيل وإضافة');
  await card('بنات').getByText('1/').waitFor();
  expect(await query(`select gender from students where full_name = 'ملك حسن'`)).toEqual([
    { gender: 'female' },
  ]);
});

test('before a student gets a second seat in a subject, his other group is named', async () => {
  const [subject, otherSubject] = [await make.subject({ name: 'إنجليزي' }), await make.subject()];
  const next = await make.semester({ startDate: addDays(today(), 91), endDate: addDays(today(), 200) });
  const teacher = await make.teacher({ name: 'هبة' });
  const group = await make.group({ name: 'الساعة 4', subjectId: subject.id, teacherId: teacher.id });
  const cases = [
    { name: 'في نفس الوقت', isNamed: true },
    { name: 'من غير ترم', semesterId: null, isNamed: true },
    { name: 'الترم الجاي', semesterId: next.id, isNamed: false },
    { name: 'مادة تانية', subjectId: otherSubject.id, isNamed: false },
    { name: 'مؤرشفة', status: 'inactive', archivedAt: new Date(), isNamed: false },
  ] as const;
  for (const { isNamed, ...other } of cases) {
    const { id: groupId } = await make.group({ subjectId: subject.id, ...other });
    const student = await make.student({ fullName: `طالب ${other.name}` });
    await make.enrolment({ groupId, studentId: student.id });
    await make.enrolment({ groupId: group.id, studentId: student.id, status: 'cancelled' });
  }
  await open('/groups');
  await choose(card(group.name), 'إضافة طالب');
  for (const { name, isNamed } of cases) {
    const student = dialog.getByRole('listitem').filter({ hasText: `طالب ${name}` });
    await student.waitFor();
    expect(await student.getByText(isolated(name), { exact: true }).count(), name).toBe(Number(isNamed));
  }

  await open('/bookings');
  await press('إضافة حجز');
  await pick('الطالب', 'طالب في نفس الوقت');
  await pick('المادة', subject.name);
  await pick('المدرس', teacher.name);
  await pick('المجموعة', group.name);
  await dialog.getByText('"نقل"').filter({ hasText: 'في نفس الوقت' }).waitFor();
});

test('whoever gives away the last seat reads how many families wait for it', async () => {
  const { id: requestedGroupId } = await make.group({
    name: 'سبت 4',
    subjectId: (await make.subject({ name: 'فيزياء' })).id,
    teacherId: (await make.teacher({ name: 'هبة' })).id,
    capacity: 2,
  });
  await make.row(schema.bookingRequests, {
    studentName: 'ندى',
    parentPhone: '+201212345670',
    requestedGroupId,
  });
  const note = dialog.getByText('طلبات مستنية المجموعة دي: 1، والأماكن الفاضية: 1');
  await open('/groups');
  await card('سبت 4').waitFor();
  await make.enrolment({ groupId: requestedGroupId }); // by a colleague
  await press('إضافة طالب');
  await note.waitFor();
  await open('/bookings');
  await press('إضافة حجز');
  await pick('المادة', 'فيزياء');
  await pick('المدرس', 'هبة');
  await pick('المجموعة', 'سبت 4');
  await note.waitFor();
});

test('a refusal says why, in the form and in its toast', async () => {
  await make.group({ name: 'جبر' });
  await make.student({ fullName: 'سلمى' });
  await open('/groups');
  await choose(card('جبر'), 'إضافة طالب');
  await dialog.getByText('سلمى').waitFor();
  await query(`update groups set status = 'inactive'`); // at another desk
  await dialog.getByRole('listitem').getByRole('button').click();
  for (const place of [dialog.getByRole('alert'), page.locator('.toast')]) {
    await place.getByText('فشلت إضافة الطالب').waitFor();
    await place.getByText('المجموعة دي مش بتقبل طلاب جداد').waitFor();
  }
});

test('a student registered from a group belongs to its branch, and one with the same phones is asked about', async () => {
  const branch = await make.row(schema.branches, { name: 'الدقي' });
  const other = await make.group({ name: 'تلات 6' });
  const group = await make.group({ name: 'هندسة', branchId: branch.id, subjectId: other.subjectId });
  const known = await make.student({ fullName: 'هنا رامي', phone: null, parentPhone: '01234500001' });
  await make.enrolment({ groupId: other.id, studentId: known.id });
  await open('/groups');
  const add = async (name: string, phone: string) => {
    await press('إضافة طالب');
    await press('طالب جديد');
    await dialog.getByLabel('الاسم بالكامل').fill(name);
    await dialog.getByLabel('تليفون ولي الأمر').fill(phone);
    await page.keyboard.press('Enter');
  };
  await add('هنا رامى', '+20 123 450 0001');
  await dialog.getByRole('article').getByText(other.name).waitFor();
  await dialog.getByRole('article').getByRole('button').click();
  await inBranch('هندسة', 'الدقي').getByText('1/20').waitFor();
  await add('نور', '01234500002');
  await inBranch('هندسة', 'الدقي').getByText('2/20').waitFor();
  expect(
    await query(
      `select student_id = $2 as known, branch_id from subscriptions
        join students on students.id = student_id where group_id = $1 order by 1 desc`,
      [group.id, known.id],
    ),
  ).toEqual([
    { known: true, branch_id: branch.id },
    { known: false, branch_id: branch.id },
  ]);
});

test('a known student takes the typed numbers that she lacks, but not her brother’s, and gets her seat if she is there twice', async () => {
  await make.group({ name: 'هندسة' });
  const parentPhone = '01234500001';
  const numberless = await make.student({ fullName: 'هنا رامي', phone: '01000000000', parentPhone });
  await open('/groups');
  const add = async (phone: string, name = 'هنا رامي') => {
    await press('إضافة طالب');
    await press('طالب جديد');
    await dialog.getByLabel('الاسم بالكامل').fill(name);
    await dialog.getByLabel('تليفون الطالب').fill(phone);
    await dialog.getByLabel('تليفون ولي الأمر').fill(parentPhone);
    await page.keyboard.press('Enter');
    await dialog.getByRole('article').last().getByRole('button').click();
  };
  await add('01098765432');
  await card('هندسة').getByText('1/20').waitFor();
  expect(await api.students.get(numberless.id)).toMatchObject({ phone: '01098765432', parentPhone });

  await query('delete from subscriptions');
  await query('update students set phone = null, phone_normalized = null');
  await make.student({ fullName: 'هنا رامي', phone: '01098765432', parentPhone });
  const leftOut = (number: string) =>
    page.locator('.toast').getByText(new RegExp(`متسجلش عند الطالب: .\\+20 10 ${number}`));
  await add('01098765432');
  await leftOut('98765432').waitFor();
  expect(await query('select student_id from subscriptions')).toEqual([{ student_id: numberless.id }]);

  await query('delete from subscriptions');
  await add('01098765433', 'هاني رامي');
  await leftOut('98765433').waitFor();
  expect(await api.students.get(numberless.id)).toMatchObject({ phone: null });
});

test('a new group may leave its meeting to Zoom, and is told when Zoom makes none', async () => {
  await ground.pointAtStandIns();
  const app = { accountId: 'centre', clientId: 'app', clientSecret: 'right' };
  await api.integrations.zoomConnect(app);
  const [teacher, subject, semester] = [await make.teacher(), await make.subject(), await make.semester()];
  await query('insert into subject_teachers (tenant_id, teacher_id, subject_id) values ($1, $2, $3)', [
    teacher.tenantId,
    teacher.id,
    subject.id,
  ]);
  const { id: teacherId } = await make.teacher({ name: 'هالة' });
  const online = { deliveryMode: 'online' as const, meetingUrl: 'https://zoom.us/j/2' };
  await make.group({ name: 'أحياء', teacherId, semesterId: semester.id, ...online });
  await open('/groups');
  await fillForm(semester, subject, teacher);
  await press('أونلاين');
  const link = dialog.getByLabel('لينك الميتنج', { exact: true });
  await link.fill('javascript:alert(1)');
  await link.press('Enter');
  await dialog.getByText('ده مش لينك').waitFor();
  await link.fill('meet.google.com/abc');
  await link.blur();
  expect(await link.inputValue()).toBe('https://meet.google.com/abc');
  await link.fill('');

  await pick('منصة الميتنج', 'Zoom');
  await dialog.getByText('"\u2068أحياء\u2069 · \u2068هالة\u2069" عندها حصة على Zoom في نفس الوقت').waitFor();
  ground.zoom.answer({ status: 401 });
  await press('إضافة المجموعة');
  await told('المجموعة اتضافت من غير ميتنج على Zoom');
  await told('Zoom مابقاش بيقبل بيانات ربط السنتر');
  await card('فيزياء').waitFor();
});

async function sendLink(name: string) {
  await choose(card(name), 'ابعت لينك الميتنج دلوقتي');
  const question = page.getByRole('alertdialog');
  const asked = await question.innerText();
  await question.getByRole('button', { name: 'إرسال' }).click();
  return asked;
}

test('the form says whether a link comes in time for reminders as the centre has set them', async () => {
  await api.settings.save({ value: {}, changes: { onlineReminderLeadTimeMinutes: 100 } });
  await make.group({ name: 'فلك', deliveryMode: 'online', meetingUrl: 'https://zoom.us/j/7' });
  await open('/groups');
  await choose(card('فلك'), 'تعديل');
  await dialog.getByText(/بحوالي 100 دقيقة|محتاج 130 دقيقة/).waitFor();
  await dialog.getByLabel('ميعاد التذكير').and(page.getByPlaceholder('100')).waitFor();
});

test('families that no message can tell that their group goes online are named in a dialog', async () => {
  await ground.pointAtStandIns();
  const { id: groupId } = await make.group({ name: 'رابعة' });
  const student = await make.student({ fullName: 'منى', email: null, parentPhone: '02 27921234' });
  await make.enrolment({ groupId, studentId: student.id });
  await open('/groups');
  await choose(card('رابعة'), 'تعديل');
  await press('أونلاين');
  await dialog.getByLabel('لينك الميتنج', { exact: true }).fill('https://zoom.us/j/4');
  await press('حفظ');
  const toCall = page.getByRole('alertdialog', { name: 'كلّم الأهالي دول' });
  await toCall.getByText('المجموعة بقت أونلاين').waitFor();
  await toCall.getByRole('listitem').filter({ hasText: 'منى' }).getByText('27921234').waitFor();
  await toCall.getByRole('button', { name: 'حسناً' }).click();
  await toCall.waitFor({ state: 'detached' });
});

test('sending the link tells how many students it reached, and why it reached none', async () => {
  await ground.pointAtStandIns();
  for (const name of ['أولى', 'ثانية']) {
    const group = await make.group({ name, deliveryMode: 'online', meetingUrl: 'https://zoom.us/j/1' });
    const student = await make.student({ email: 'parent@family.test', parentPhone: '+201001234567' });
    await make.enrolment({ groupId: group.id, studentId: student.id });
  }
  await open('/groups');
  await sendLink('أولى');
  await told('اتبعت لـ 1 من 1 طالب');
  expect(ground.mail.messages).toHaveLength(1);
  expect(ground.whatsApp.messages).toMatchObject([{ priority: '1' }]);

  ground.mail.refuse('recipients');
  ground.whatsApp.phone.state = 'qr';
  await sendLink('ثانية');
  await told('فشل إرسال لينك الميتنج');
  await told('واتساب السنتر مابقاش مربوط بـ UltraMSG');
});

test('families that the link didn’t reach are named each time, and only they get it when it is sent again', async () => {
  await ground.pointAtStandIns();
  const { id: groupId } = await make.group({
    name: 'ثالثة',
    deliveryMode: 'online',
    meetingUrl: 'https://zoom.us/j/3',
  });
  for (const [fullName, email] of [
    ['منى', 'mona@third.test'],
    ['عمر', 'omar@third.test'],
    ['ليلى', null],
  ] as const) {
    const student = await make.student({ fullName, email, parentPhone: null, phone: '01001234567' });
    await make.enrolment({ groupId, studentId: student.id });
  }
  ground.mail.refuse('mona@third.test');
  await open('/groups');
  await sendLink('ثالثة');
  const toCall = page.getByRole('alertdialog', { name: 'كلّم الأهالي دول' });
  async function expectToCall(...names: string[]) {
    await toCall.getByText('"ثالثة"').waitFor(); // by then, the user may have sent those of other groups
    const listed = await toCall.getByRole('listitem').allInnerTexts();
    expect(listed.map(text => text.split(/\s+/))).toEqual(names.map(name => [name, '01001234567']));
    await toCall.getByRole('button', { name: 'حسناً' }).click();
  }
  await expectToCall('ليلى', 'منى');

  ground.mail.refuse(null);
  await sendLink('ثالثة');
  const question = page.getByRole('alertdialog');
  await question.getByText('ما وصلش لـ: \u2068منى\u2069').waitFor();
  await question.getByRole('button', { name: 'إرسال' }).click();
  await told('اتبعت لـ 1 من 1 طالب');
  await expectToCall('ليلى');
  await sendLink('ثالثة');
  await told('تذكير الحصة دي اتبعت قبل كده');
  await expectToCall('ليلى');
  const mails = ground.mail.messages.map(({ to }) => to).filter(to => to.endsWith('@third.test'));
  expect(mails).toEqual(['omar@third.test', 'mona@third.test']);
});

test("a form says what a changed week or term means for the families, and a weekday's own link can be sent", async () => {
  await ground.pointAtStandIns();
  const [present, next] = [
    await make.semester({ startDate: addDays(today(), -9), endDate: addDays(today(), 9) }),
    await make.semester({ startDate: addDays(today(), 10), endDate: addDays(today(), 99) }),
  ];
  const scheduleJson = { days: [weekdayOf(today())], start_time: '16:00', end_time: '17:00', location: null };
  const { id: groupId } = await make.group({ name: 'سادسة', semesterId: present.id, scheduleJson });
  await make.enrolment({ groupId });
  const willHold = dialog.getByText('هيمشي كل أسبوع');
  const willGo = dialog.getByText('هتتشال من الجدول');
  const lacksLink = dialog.getByText('لسه من غير لينك');
  await open('/groups');
  await choose(card('سادسة'), 'تعديل');
  await pick('الترم', next.name);
  await willGo.waitFor();
  await pick('الترم', present.name);
  await willGo.waitFor({ state: 'detached' });
  expect(await willHold.count()).toBe(0);
  await dialog.getByLabel('وقت البداية').fill('23:58');
  await dialog.getByLabel('وقت النهاية').fill('23:59');
  await willHold.waitFor();
  await press('حضوري وأونلاين');
  await pick('طريقة الحضور', 'أونلاين');
  await lacksLink.waitFor();
  await dialog.getByLabel('لينك الميتنج', { exact: true }).first().fill('https://zoom.us/j/6');
  await lacksLink.waitFor({ state: 'detached' });
  await make.row(schema.bookingRequests, {
    studentName: 'ندى',
    parentPhone: '+201212345670',
    requestedGroupId: groupId,
  });
  await press('حفظ');
  const outcome = page.locator('.toast', { hasText: 'فلازم تبلّغهم' });
  await outcome.getByText('طلبات على المواعيد القديمة: 1.').waitFor();
  await outcome.getByRole('button', { name: 'طلبات الحجز' }).waitFor();
  await sendLink('سادسة');
  await told('اتبعت لـ 1 من 1 طالب');

  const over = await make.semester({
    startDate: addDays(today(), -99),
    endDate: addDays(today(), -10),
    status: 'inactive',
  });
  await make.enrolment({ groupId: (await make.group({ name: 'خامسة', semesterId: over.id })).id });
  await open('/groups');
  await card('خامسة').getByText('الترم خلص', { exact: true }).waitFor();
  await choose(card('خامسة'), 'عمل نسخة');
  await dialog.getByText('الترم ده خلص').waitFor();
  await press('إلغاء');
  await choose(card('خامسة'), 'تعديل');
  await dialog.getByText('الترم ده خلص').waitFor();
  await pick('الترم', present.name);
  await dialog.getByText('طلابها الـ 1 هيفضلوا فيها').waitFor();
});

test('while a message names the new hours to tell, the next group can be changed, in a low window too', async () => {
  await page.setViewportSize({ width: 1093, height: 550 });
  onTestFinished(() => page.setViewportSize({ width: 1400, height: 900 }));
  const { id: groupId } = await make.group({ name: 'ثامنة' });
  await make.enrolment({ groupId });
  await open('/groups');
  await choose(card('ثامنة'), 'تعديل');
  for (const day of ['الخميس', 'السبت']) await press(day);
  await press('حفظ');
  const message = page.locator('.toast', { hasText: 'فلازم تبلّغهم' });
  await message.waitFor();
  await choose(card('ثامنة'), 'تعديل');
  const boxOf = async (place: Locator) => (await place.boundingBox()) ?? expect.fail('It is not there');
  const room = async () => {
    const { y, height } = await boxOf(dialog.getByRole('button', { name: 'إلغاء' }));
    return (await boxOf(message)).y - y - height;
  };
  await expect.poll(room).toBeGreaterThanOrEqual(0);
});

test('whoever raises a fee reads, in a low window too, that days not paid yet use it as well, if the teacher gets a part', async () => {
  await page.setViewportSize({ width: 1366, height: 420 });
  onTestFinished(() => page.setViewportSize({ width: 1400, height: 900 }));
  const [mona, omar] = [
    await make.teacher({ name: 'منى', commissionType: 'percent' }),
    await make.teacher({ name: 'عمر' }),
  ];
  const { subjectId } = await make.group({ name: 'سابعة', teacherId: mona.id, monthlyFeeEgp: 500 });
  await make.group({ subjectId, teacherId: omar.id });
  await open('/groups');
  await choose(card('سابعة'), 'تعديل');
  await dialog.getByLabel('الاشتراك الشهري').fill('600');
  const isSeen = (hint: Element) => {
    const { x = 0, y = 0, width = 0, height = 0 } = [...hint.getClientRects()].at(-1) ?? {};
    return hint.contains(document.elementFromPoint(x + width / 2, y + height / 2));
  };
  const hint = dialog.getByText('هتتحسب على السعر الجديد');
  await expect.poll(() => hint.evaluate(isSeen)).toBe(true);
  await pick('المدرس', 'عمر');
  await hint.waitFor({ state: 'detached' });
});

test('the link that is sent is that of the next lesson in the calendar, and once mended is sent again', async () => {
  await ground.pointAtStandIns();
  await ground.setClock('2026-03-11T19:00:00Z'); // a Wednesday evening, after the lesson
  const days = ['Wednesday', 'Thursday'] as const;
  const scheduleJson = { days: [...days], start_time: '08:00', end_time: '09:00', location: null };
  const makeOnline = async (name: string) => {
    const group = await make.group({
      name,
      deliveryMode: 'online',
      meetingUrl: 'https://zoom.us/j/1',
      semesterId: null,
      scheduleJson,
    });
    await make.enrolment({
      groupId: group.id,
      studentId: (await make.student({ email: `${name}@family.test` })).id,
    });
    return { groupId: group.id, originalDate: '2026-03-12', originalStartTime: '08:00' };
  };
  await makeOnline('past');
  await api.lessons.cancel({ ...(await makeOnline('cancelled')), notify: false });
  const moved = await makeOnline('moved');
  await api.lessons.setMeetingOverride({ ...moved, meetingUrlOverride: 'https://zoom.us/j/wrong' });
  await api.lessons.reschedule({ ...moved, newDate: '2026-03-13', newStartTime: '18:30', notify: false });

  const mails = (name: string) => ground.mail.messages.filter(({ to }) => to.includes(`${name}@family.test`));
  const sent = async (name: string, count = 1) => {
    await expect.poll(() => mails(name).length).toBe(count);
    return mails(name).at(-1)?.text;
  };
  await open('/groups');
  expect(await sendLink('past')).toContain('الخميس 12 مارس 2026');
  expect(await sent('past')).toContain('12/3/2026');
  expect(await sendLink('cancelled')).toContain('الأربعاء 18 مارس 2026');
  expect(await sent('cancelled')).toContain('18/3/2026');
  expect(await sendLink('moved')).toContain('الجمعة 13 مارس 2026');
  expect(await sent('moved')).toMatch(/13\/3\/2026.*zoom.us\/j\/wrong/s);

  await query(`update lesson_schedule_overrides set meeting_url_override = 'https://zoom.us/j/right'`);
  await sendLink('moved');
  await page.getByRole('alertdialog').getByText('اتبعت قبل كده').waitFor();
  await page.getByRole('alertdialog').getByRole('button', { name: 'إرسال' }).click();
  expect(await sent('moved', 2)).toContain('https://zoom.us/j/right');
});

test('a teacher has no free hour while he teaches in a branch that the page leaves out', async () => {
  const [teacher, subject, semester] = [await make.teacher(), await make.subject(), await make.semester()];
  const taught = { teacherId: teacher.id, subjectId: subject.id, semesterId: semester.id };
  const { id: branchId } = await api.branches.create({ name: 'سموحة' });
  await make.group({ name: 'كيمياء', ...taught, branchId });
  await open('/groups');
  await inBranch('كيمياء', 'سموحة').waitFor();
  await page.getByTitle('الفرع', { exact: true }).click();
  await page.getByRole('menuitem', { name: 'Main Branch' }).click();
  await inBranch('كيمياء', 'سموحة').waitFor({ state: 'detached' });
  await fillForm(semester, subject, teacher);
  await press('إضافة المجموعة');
  await told(
    'تعارض مع مجموعة "\u2068كيمياء\u2069 · \u2068سموحة\u2069" يوم الثلاثاء (\u200e16:00-\u206017:30)',
  );
});
