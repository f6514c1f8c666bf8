import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { addDays, today } from '../../../common/day.ts';
import { schema } from '../../../db/client.ts';
import { createRandom } from '../../../local/sample/random.ts';
import { ALPHA, startScreens } from '../../../tests/support/centre.ts';
import { holdCalls, pressAny } from '../../../tests/support/held-calls.ts';
import { PATIENCE_MS } from '../../../tests/support/patience.ts';

const { ground, host, page, open, make, query, dialog, button, row, choose, pick } = await startScreens();

beforeEach(async () => {
  await query('delete from attendance_checkins');
  await query('delete from students');
});

const stored = (columns: string) => query(`select ${columns} from students order by created_at`);

async function add(name: string, parentPhone: string) {
  await button('إضافة طالب').first().click();
  await dialog.getByLabel('الاسم بالكامل').fill(name);
  await dialog.getByLabel('هاتف ولي الأمر').fill(parentPhone);
  await page.keyboard.press('Enter');
}

test('the form names the first fault, and a sibling is added only on purpose', async () => {
  await make.student({ fullName: 'مريم طارق', parentPhone: '01225550871' });
  await open('/students');
  await add(' ', '0122555');
  await dialog.getByText('الاسم بالكامل مطلوب').waitFor();
  await dialog.locator('[aria-invalid=true]:focus').waitFor(); // the invalid field gets the focus
  await dialog.getByLabel('الاسم بالكامل').fill(' يوسف طارق ');
  await button('حفظ').click();
  await dialog.getByText('هاتف ولي الأمر: ').waitFor();
  await dialog.getByLabel('هاتف ولي الأمر').fill('01225550871');
  await dialog.getByLabel('إيميل الطالب').fill('tarek@home');
  await button('حفظ').click();
  await dialog.getByText('صيغة البريد الإلكتروني غير صحيحة').waitFor();
  await dialog.getByLabel('إيميل الطالب').fill('');
  await page.keyboard.press('Enter');

  await dialog
    .getByRole('article')
    .filter({ hasText: 'مريم طارق' })
    .getByText('نفس هاتف ولي الأمر')
    .waitFor();
  await dialog.getByLabel('الاسم بالكامل').press('Enter'); // doesn't pass the warning
  await dialog.getByLabel('الاسم بالكامل').fill(' يوسف طارق علي ');
  await button('كمّل وأضف طالب جديد').click();
  await row('يوسف طارق علي').waitFor();
  expect(await stored('full_name, parent_phone, email is null as no_email')).toEqual([
    { full_name: 'مريم طارق', parent_phone: '01225550871', no_email: false },
    { full_name: 'يوسف طارق علي', parent_phone: '+201225550871', no_email: true },
  ]);
});

test('Enter leads from a new child’s name to both phones, and a name typed there is neither lost nor saved', async () => {
  await open('/students');
  await button('إضافة طالب').first().click();
  await dialog.getByLabel('الاسم بالكامل').fill('كريم سامي');
  for (let i = 0; i < 4; i++) await page.keyboard.down('Enter'); // held
  await page.keyboard.up('Enter');
  await page.keyboard.type('مريم سامي');
  await page.keyboard.press('Enter');
  await page.keyboard.press('Enter');
  await dialog.getByText('هاتف الطالب: رقم تليفون غير صحيح').waitFor();
  const phone = dialog.getByLabel('هاتف الطالب');
  expect(await phone.inputValue()).toBe('مريم سامي');

  await phone.fill('01005550142');
  await page.keyboard.press('Enter');
  await page.keyboard.type('01225550871');
  await page.keyboard.press('Enter');
  await row('كريم سامي').waitFor();
  expect(await stored('phone, parent_phone')).toEqual([
    { phone: '+201005550142', parent_phone: '+201225550871' },
  ]);
});

test('a child who has the parent’s number as his own is asked about, below those who have it in its place', async () => {
  const phone = '01225550873';
  await make.student({ fullName: 'مريم طارق', phone, parentPhone: null });
  await make.student({ fullName: 'سيف طارق', phone, parentPhone: phone });
  await open('/students');
  await add('يوسف طارق', phone);
  const known = dialog.getByRole('article');
  await known.first().waitFor();
  expect(await known.allInnerTexts()).toEqual([
    expect.stringMatching(/سيف طارق\s+نفس هاتف ولي الأمر/),
    expect.stringMatching(/مريم طارق\s+نفس الرقم/),
  ]);
});

test('a known student who is chosen instead of a new one is shown, and loses nothing by the next edit', async () => {
  const kept = { notes: 'عليه شهر', faculty: 'هندسة', grade: 'صف اتلغى', gender: 'female' } as const;
  await make.student({ fullName: 'مريم طارق', parentPhone: '01225550871', ...kept });
  for (let i = 0; i < 10; i++) await make.student(); // she is on the second page
  await open('/students');
  await add('مريم طارك', '+20 122 555 0871'); // as copied from a chat
  await button('استخدم الطالب ده — افتح ملفه').click();

  await choose(row('مريم طارق'), 'تعديل');
  await dialog.getByLabel('الاسم بالكامل').fill('مريم طارق السيد');
  await page.keyboard.press('Enter');
  await row('مريم طارق السيد').waitFor();
  const students = await stored('notes, faculty, grade, gender');
  expect(students).toHaveLength(11);
  expect(students[0]).toEqual(kept);
});

test('a wrong gender is put right in the form, and no other edit touches what is stored', async () => {
  await make.student({ fullName: 'نور سامي', gender: 'male' });
  await make.student({ fullName: 'جنى علي' });
  await query(`update students set gender = 'أنثى' where full_name = 'جنى علي'`); // as another program writes it
  await make.student({ fullName: 'ملك حسن', gender: null });
  await open('/students');
  async function edit(name: string, change: () => Promise<unknown>) {
    await choose(row(name), 'تعديل');
    await dialog.getByLabel('الاسم بالكامل').fill(`${name} أحمد`);
    await change();
    await button('تحديث').click();
    await row(`${name} أحمد`).waitFor();
  }
  const imported = { parent_phone: '0122555087', email: 'malak@home' }; // while the list was open
  await query(`update students set parent_phone = $1, email = $2 where full_name = 'ملك حسن'`, [
    imported.parent_phone,
    imported.email,
  ]);
  await edit('نور سامي', () => pick('النوع', 'أنثى'));
  await edit('جنى علي', () =>
    dialog.getByRole('combobox', { name: 'النوع' }).getByText('اختار النوع…').waitFor(),
  );
  await edit('ملك حسن', async () => expect(await dialog.getByText('النوع').count()).toBe(0));
  expect(await stored('gender')).toEqual([{ gender: 'female' }, { gender: 'أنثى' }, { gender: null }]);
  expect(await stored('parent_phone, email')).toContainEqual(imported);
});

test('the cursor goes to the number that is refused, past one that was stored so', async () => {
  await make.student({ fullName: 'مريم طارق', phone: '0122555087' });
  await open('/students');
  await choose(row('مريم طارق'), 'تعديل');
  await dialog.getByLabel('هاتف الطالب').click();
  const parents = dialog.getByLabel('هاتف ولي الأمر');
  await parents.fill('0111222333');
  await button('تحديث').click();
  await parents.and(page.locator('[aria-invalid=true]:focus')).waitFor();
});

test('a mistyped address is named once its field is left, and after it was saved', async () => {
  await open('/students');
  await button('إضافة طالب').first().click();
  await dialog.getByLabel('الاسم بالكامل').fill('مريم طارق');
  await dialog.getByLabel('إيميل الطالب').click();
  await page.keyboard.type('mariam@gmial.com');
  const note = dialog.getByText(/مابيوصلش لحد. قصدك .gmail\.com.؟/);
  expect(await note.count()).toBe(0);
  await page.keyboard.press('Tab');
  await note.waitFor();
  await button('حفظ').click();
  await page
    .locator('.toast')
    .getByText(/قصدك .gmail\.com.؟/)
    .waitFor();
  expect(await stored('email')).toEqual([{ email: 'mariam@gmial.com' }]);
});

test('a form takes nothing while it is being saved, and if it fails it is typed on at once', async () => {
  await open('/students');
  await page.getByText('لسه مفيش طلاب').waitFor();
  ground.database.pause();
  onTestFinished(ground.database.resume);
  await add('مريم طارق', '01225550872');
  await dialog.locator('[aria-busy=true]').waitFor();
  await page.keyboard.press('Backspace');
  ground.database.cut();
  await dialog.getByText('خطأ في الاتصال').waitFor();
  ground.database.resume();
  for (const key of ['Backspace', '1', 'Enter']) await page.keyboard.press(key);
  await row('مريم طارق').waitFor();
  expect(await stored('parent_phone')).toEqual([{ parent_phone: '+201225550871' }]);
});

test('the search finds a name however it is spelt, and a phone as people say it', async () => {
  await make.student({ fullName: 'أحمد عطية', phone: '+201005550142' });
  await make.student({ fullName: 'سلمى فؤاد' });
  await open('/students');
  const search = page.getByRole('main').getByRole('searchbox');
  const names = () => page.getByRole('row').getByRole('link').allInnerTexts();
  await search.fill('نادر');
  await page.getByText('لا توجد نتائج').waitFor();
  for (const [text, found] of [
    ['احمد عطيه', ['أحمد عطية']],
    ['  ', ['سلمى فؤاد', 'أحمد عطية']],
    ['01005550142', ['أحمد عطية']],
  ] as const) {
    await search.fill(text);
    await expect.poll(names).toEqual(found);
  }
  await row('أحمد عطية').getByText('+201005550142').click();
  await page.getByRole('heading', { name: 'أحمد عطية' }).waitFor();
});

test('a student with check-ins goes only after a second question, and the first names what goes with him', async () => {
  const { studentId, groupId } = await make.enrolment();
  for (const group of [
    { name: 'الأحد', branchId: crypto.randomUUID() }, // in another branch
    { name: 'السنة اللي فاتت', status: 'inactive', archivedAt: new Date() },
  ] as const)
    await make.enrolment({ studentId, groupId: (await make.group(group)).id });
  const hours = { openAt: new Date(), closeAt: new Date() };
  const { id: examId } = await make.row(schema.exams, { slug: 'june', title: 'June', ...hours });
  await make.row(schema.examAttempts, { examId, studentId, sessionToken: 'june', totalMarks: 10 });
  const { id: tierId } = await make.row(schema.membershipTiers, { name: 'ذهبي', rank: 1 });
  for (const paidAmountEgp of [100, 200])
    await make.row(schema.studentMemberships, { studentId, tierId, paidAmountEgp, status: 'expired' });
  const { id: productId } = await make.row(schema.products, { nameAr: 'فيزياء نوفمبر' });
  for (const total of ['350', '350.00'])
    await make.row(schema.productSales, { productId, studentId, qty: 1, unitPrice: total, total });
  const session = await make.row(schema.attendanceSessions, { groupId });
  await make.row(schema.attendanceCheckins, { sessionId: session.id, studentId });
  await open(`/students/${studentId}`);
  await button('حذف').click();
  const question = page.getByRole('alertdialog');
  await question.getByText(/300 جنيه.* اتدفعوا في عضويات/).waitFor();
  await question.getByText(/700 جنيه.* دفعهم الطالب ده في المنتجات/).waitFor();
  await question.getByText('بدرجاته: 1').waitFor();
  await question.getByText('الأحد').waitFor();
  expect(await question.getByText('السنة اللي فاتت').count()).toBe(0);
  await question.getByRole('button', { name: 'حذف' }).click();
  await question.getByText('عنده 1 سجل حضور').waitFor();
  expect(await stored('id')).toHaveLength(1);
  await button('حذف نهائي').click({ delay: 300 }); // an earlier click would count as the second of a double click
  await page.getByText('لسه مفيش طلاب').waitFor();

  await open(`/students/${studentId}`);
  await page.getByText('الطالب مش موجود').waitFor();
});

const ago = (days: number) => addDays(today(), -days);
const LONG_AGO = new Date(ago(200));

test.each([
  ['left 59 days ago', 1, 'percent', { endDate: ago(59) }, {}],
  ['left 61 days ago', 0, 'percent', { endDate: ago(61) }, {}],
  ['stayed until the group was archived', 0, 'percent', {}, { status: 'inactive', archivedAt: LONG_AGO }],
  ['sits in a group that was archived, and opened again', 1, 'percent', {}, { archivedAt: LONG_AGO }],
  ['is paid for by the lesson', 0, 'fixed_per_lesson', {}, {}],
] as const)(
  'deleting a student who %s warns of unpaid months: %i',
  async (_, warnings, commissionType, stay, group) => {
    const { id: teacherId } = await make.teacher({ commissionType });
    const { id: groupId } = await make.group({ teacherId, ...group });
    const { studentId } = await make.enrolment({ groupId, ...stay });
    expect(await countPayWarnings(studentId)).toBe(warnings);
  },
);

async function countPayWarnings(studentId: string) {
  await open(`/students/${studentId}`);
  await button('حذف').click();
  const question = page.getByRole('alertdialog');
  await question.waitFor();
  return question.getByText('المدرسين اللي بياخدوا نسبة').count();
}

test('a profile says that it has the latest check-ins only', async () => {
  const { studentId, groupId } = await make.enrolment();
  await query(
    `with held as (
       insert into attendance_sessions (tenant_id, group_id) select $1, $2 from generate_series(1, 51) returning id
     ) insert into attendance_checkins (tenant_id, session_id, student_id) select $1, id, $3 from held`,
    [ALPHA, groupId, studentId],
  );
  await open(`/students/${studentId}`);
  await page.getByText('آخر 50 بس').waitFor();
  await page.getByRole('tab', { name: 'آخر الحضور' }).click();
  await page.getByText('آخر 50 بس').waitFor();
});

test('an absence that was corrected later counts for the day of the lesson', async () => {
  const { studentId, groupId } = await make.enrolment();
  const lesson = { groupId, startedAt: new Date('2026-03-05T15:00') };
  const session = await make.row(schema.attendanceSessions, lesson);
  await make.row(schema.attendanceCheckins, { sessionId: session.id, studentId });
  await open(`/students/${studentId}?tab=attendance`);
  await page.getByRole('cell', { name: 'Mar 05, 2026 15:00' }).waitFor();
});

test('a transfer offers the other groups of the subject that have a seat, and gives a new code', async () => {
  const from = await make.group({ name: 'السبت', gender: 'male' });
  const { subjectId, teacherId } = from;
  await make.group({ name: 'الأحد', subjectId, teacherId });
  await make.group({ name: 'البنات', subjectId, teacherId, gender: 'female' });
  await make.group({ name: 'المليانة', subjectId, teacherId, capacity: 0 });
  await make.group({ name: 'المؤرشفة', subjectId, teacherId, status: 'inactive' });
  // As a booking of the last seat leaves it. If it were missing, Enter would choose last term's group of its name.
  const closed = { name: 'المقفولة', subjectId, teacherId, status: 'inactive', capacity: 1 } as const;
  await make.enrolment({ groupId: (await make.group(closed)).id });
  await make.group({ name: 'مادة تانية', teacherId });
  const { studentId } = await make.enrolment({ groupId: from.id });
  await open(`/students/${studentId}?tab=subjects`);
  await button('نقل').click();

  await dialog.getByRole('combobox').click();
  await expect
    .poll(() => page.getByRole('option').allTextContents())
    .toEqual(['الأحد(0/20)', 'البنات(0/20)', 'المقفولة(1/1 · مكتملة)', 'المليانة(0/0 · مكتملة)']);
  expect(await page.getByRole('option', { name: 'المليانة' }).isDisabled()).toBe(true);
  await page.getByRole('option', { name: 'البنات' }).click();
  await button('نقل الطالب').click();
  await page.getByRole('alert').getByText('مفيش نقل بين مجموعة ولاد ومجموعة بنات.').waitFor();
  await dialog.getByRole('combobox').click();
  await page.getByRole('option', { name: 'الأحد' }).click();
  await button('نقل الطالب').click();

  const enrolment = (name: string) =>
    page.getByRole('tabpanel').getByRole('listitem').filter({ hasText: name });
  await enrolment('السبت').getByText('ملغي').waitFor();
  expect(await enrolment('السبت').getByRole('button').count()).toBe(0);
  const [{ code }] = await query(
    'select attendance_code as code from subscriptions order by created_at desc',
  );
  await enrolment('الأحد').getByRole('button', { name: code }).waitFor();
});

test('at the change of term, the old group’s row says that its term is over, and asks before a transfer', async () => {
  const over = await make.semester({ startDate: addDays(today(), -90), endDate: addDays(today(), -1) });
  const old = await make.group({ name: 'سبت 4', semesterId: over.id });
  const { subjectId, teacherId } = old;
  const { id: semesterId } = await make.semester({ name: 'الترم التاني', startDate: today() });
  const now = await make.group({ name: 'سبت 4', subjectId, teacherId, semesterId });
  await make.group({ name: 'تلات 6', subjectId, teacherId, semesterId });
  const { studentId } = await make.enrolment({ groupId: old.id });
  await make.enrolment({ groupId: now.id, studentId });
  await open(`/students/${studentId}?tab=subjects`);
  const entry = page.getByRole('tabpanel').getByRole('listitem');
  await entry.filter({ hasText: 'الترم خلص' }).getByRole('button', { name: 'نقل' }).click();
  await dialog.getByText(/من سبت 4 .*الترم خلص/).waitFor();
  await pick('المجموعة الجديدة', 'تلات 6');
  await button('نقل الطالب').click();
  const question = page.getByRole('alertdialog');
  await question.getByRole('heading', { name: /سبت 4.*الترم التاني/ }).waitFor();
  await page.keyboard.press('Enter'); // pressed twice, say
  await page.keyboard.press('Escape');
  await question.waitFor({ state: 'detached' });
  await button('نقل الطالب').click();
  await question.getByRole('button', { name: 'انقل برضه' }).click();
  await entry.filter({ hasText: 'سبت 4' }).getByText('ملغي').waitFor();
});

test('the lists leave out a child’s archived group, and say that the other one’s term is over', async () => {
  const { id: studentId } = await make.student({ fullName: 'عمر' });
  const { id: semesterId } = await make.semester({ endDate: addDays(today(), -1) });
  for (const group of [
    { name: 'سبت 4', status: 'inactive', archivedAt: new Date() },
    { name: 'حد 6', semesterId },
  ] as const)
    await make.enrolment({ studentId, groupId: (await make.group(group)).id });
  await open('/students');
  await row('عمر').getByText('1', { exact: true }).hover();
  await page
    .getByRole('tooltip')
    .getByText(/حد 6.*الترم خلص/)
    .waitFor();
  await open('/bookings');
  await page.getByRole('article').filter({ hasText: 'عمر' }).getByText('الترم خلص').waitFor();
  await button('عرض قائمة').click();
  await row('حد 6').getByText('الترم خلص').waitFor();
});

test('somebody who may not add students is told so in Arabic', async () => {
  await host.signIn('teacher@alpha.test');
  await open('/students');
  await add('مريم طارق', '');
  await dialog.getByText('مالكش صلاحية للإجراء ده. اطلب من صاحب الحساب يديهالك.\nالطلاب: إضافة').waitFor();
});

test('a teacher who presses “Delete” doesn’t learn that a colleague gets a percentage', async () => {
  const { id: teacherId } = await make.teacher({ commissionType: 'percent' });
  const { id: groupId } = await make.group({ teacherId });
  const { studentId } = await make.enrolment({ groupId });
  await host.signIn('teacher@alpha.test');
  expect(await countPayWarnings(studentId)).toBe(0);
});

test('a pasted text that is too long is refused in Arabic, and stays in the form', async () => {
  const pasted = 'مريم '.repeat(5000);
  await open('/students');
  await add(pasted, '01225550871');
  await dialog.getByText('في نص أطول من المسموح').waitFor();
  expect(await dialog.getByLabel('الاسم بالكامل').inputValue()).toBe(pasted);
});

test('whatever is done while all students are on their way, in the end the list is as the table', async () => {
  const random = createRandom('students');
  const NAMES = ['أحمد', 'سلمى', 'يوسف'];
  const ALL = 'كل الفروع';
  const branches: { id: string | null }[] = [{ id: null }];
  for (const name of ['الدقي', 'المعادي']) branches.push(await make.row(schema.branches, { name }));
  onTestFinished(async () => void (await query('delete from students; delete from branches')));
  let count = 0;
  const newName = () => `${random.pick(NAMES)} ${++count}`;
  const enrol = () => make.student({ fullName: newName(), branchId: random.pick(branches).id });
  for (let i = 0; i < 35; i++) await enrol();

  await host.signIn('owner@alpha.test');
  const calls = await holdCalls(page, 'students.list');
  onTestFinished(calls.end);
  await open('/students?select');
  const main = page.getByRole('main');
  const names = main.locator('tbody td.name');
  await names.first().waitFor();

  let [sought, branch] = ['', ALL];
  const ticked = new Set<string>();
  const answer = async () => calls.letGo(random.int(0, calls.held.length - 1));
  const steps = [
    answer,
    answer,
    enrol, // at another desk
    () => query(`delete from students where full_name like '%${random.int(1, count)}'`),
    async function search() {
      sought = random.pick(['', ...NAMES]);
      await main.getByRole('searchbox').fill(sought);
    },
    () => pressAny(button('التالي'), 0), // turns the page
    async function tick() {
      const name = await pressAny(main.locator('tbody [role=checkbox]'), random.int(0, 99));
      if (name && !ticked.delete(name)) ticked.add(name);
    },
    async function addStudent() {
      const name = newName();
      await add(name, '');
      await names.getByText(name, { exact: true }).waitFor();
      sought = '';
    },
    async function switchBranch() {
      branch = random.pick([ALL, 'الدقي', 'المعادي']);
      await page.getByRole('banner').getByTitle('الفرع').click();
      await page.getByRole('menuitem', { name: branch }).click();
    },
  ];
  for (let i = 0; i < 20; i++) {
    await random.pick(steps)();
    for (const name of await names.allInnerTexts()) expect(name).toContain(sought);
  }

  calls.end();
  await page.getByRole('link', { name: 'الطلاب', exact: true }).click(); // reloads the page's data
  const stored = await query<{ name: string }>(
    `select full_name as name from students left join branches on branches.id = branch_id
     where $1 in ('${ALL}', coalesce(branches.name, $1))
     order by date_trunc('milliseconds', students.created_at) desc, students.id`,
    [branch],
  );
  await main.getByText(`الإجمالي: ${stored.length}`).waitFor();
  const found = stored.map(({ name }) => name).filter(name => name.includes(sought));
  // The list may have become too short for the page that was open.
  await vi.waitFor(async () => {
    const pager = (await main.locator('.pager').allInnerTexts()).join();
    const first = Number(/\d+/.exec(pager) ?? 1) - 1;
    expect(await names.allInnerTexts()).toEqual(found.slice(first, first + 10));
  }, PATIENCE_MS);
  if (ticked.size) await page.getByText(`تم تحديد ${ticked.size}`).waitFor();
});

test('whoever closes the form while it saves is asked before its question about a known phone is lost', async () => {
  await make.student({ fullName: 'مريم طارق', parentPhone: '01225550871' });
  const calls = await holdCalls(page, 'students.checkDuplicate');
  onTestFinished(calls.end);
  await open('/students');
  async function sendAndClose(name: string, phone: string) {
    await add(name, phone);
    // It asks twice at once.
    await expect.poll(() => calls.held.length).toBe(2);
    await dialog.getByRole('button', { name: 'Close' }).click();
    for (let i = 0; i < 2; i++) calls.letGo();
    await expect.poll(() => calls.held.length).toBe(2);
    for (let i = 0; i < 2; i++) calls.letGo();
  }
  await sendAndClose('يوسف طارق', '01225550871');
  await page.getByRole('alertdialog', { name: 'تخرج من غير حفظ؟' }).getByText('كمّل كتابة').click();
  await dialog.getByRole('article').filter({ hasText: 'مريم طارق' }).waitFor();
  expect(await dialog.getByLabel('الاسم بالكامل').inputValue()).toBe('يوسف طارق');
  await button('إلغاء').click();

  await sendAndClose('سيف حسام', '01115550871');
  await row('سيف حسام').waitFor();
  expect(await dialog.count()).toBe(0);
  expect(await stored('full_name')).toHaveLength(2);
});
