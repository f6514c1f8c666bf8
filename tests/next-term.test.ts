import { expect, test } from 'vitest';
import { addDays, today } from '../common/day.ts';
import { schema } from '../db/client.ts';
import { isolated } from '../ui/shell/display/format.ts';
import { formatDate, formatDay } from '../ui/shell/display/instants.ts';
import { startScreens } from './support/centre.ts';
import { personAt } from './support/person.ts';

const { api, make, query, page, open } = await startScreens();
const { press, fill, pick, choose, submit, card, sees, goTo, button } = personAt(page);

const group = (name: string) =>
  page.getByRole('article').filter({ has: page.getByRole('heading', { name, exact: true }) });

async function copyInto(term: string, name: string) {
  await choose(group(name), 'عمل نسخة');
  await pick('الترم', term);
  await submit('إضافة المجموعة');
  await group(`${name} 2`).waitFor();
}

test("in a term's last week its students book the next, whose groups are copies of the old ones", async () => {
  const from = (day: number) => addDays(today(), day);
  const old = await make.semester({ name: 'الترم الأول', startDate: from(-120), endDate: from(5) });
  await make.semester({ name: 'الترم التاني', startDate: from(6), endDate: from(120) });
  const [hala, amr] = [await make.teacher({ name: 'هالة' }), await make.teacher({ name: 'عمرو' })];
  const physics = await make.group({ name: 'فيزياء', semesterId: old.id, teacherId: hala.id });
  await make.group({ name: 'كيمياء', semesterId: old.id, teacherId: amr.id });
  const student = await make.student({ fullName: 'سلمى رضا', phone: null, parentPhone: '01234567890' });
  await make.enrolment({ groupId: physics.id, studentId: student.id });
  const subject = (await api.subjects.list()).find(({ id }) => id === physics.subjectId)?.name ?? '';
  await api.grades.create({ name: 'أولى' });
  await api.formConfig.save({ config: { paymentSettings: { bookingCodeEnabled: false } } });

  await open('/groups');
  await copyInto('الترم التاني', 'فيزياء');

  await open('/booking');
  await fill({ 'اسم الطالب': student.fullName, 'هاتف ولي الأمر': '01234567890' });
  await pick('النوع', 'أنثى');
  await pick('الصف', 'أولى');
  for (const choice of ['هالة', subject, 'فيزياء 2']) {
    await press('التالي');
    await page.getByRole('button', { name: choice }).click();
  }
  await press('إرسال الطلب');
  await sees('تم إرسال الطلب!');
  await open('/booking-requests');
  await press('قبول');
  await sees('تم القبول · كود الحضور');

  await goTo('المجموعات');
  await choose(group('فيزياء'), 'أرشفة');
  await group('فيزياء').waitFor({ state: 'detached' });
  await goTo('البنية الدراسية');
  await choose(card(old.name), 'أرشفة');
  await card(old.name).waitFor({ state: 'detached' });
  await goTo('المجموعات');
  await copyInto('الترم التاني', 'كيمياء');
  await choose(group('كيمياء'), 'أرشفة');
  await group('كيمياء').waitFor({ state: 'detached' });

  await press('المؤرشفة');
  await group('كيمياء').getByRole('button', { name: 'استعادة' }).click();
  await group('كيمياء').getByText('مابقاش في الأرشيف').waitFor();
  expect(await button('إلغاء').count()).toBe(0);
  expect(
    await query(
      `select name, student_id from subscriptions join groups on groups.id = group_id
       where subscriptions.status = 'active' order by name`,
    ),
  ).toEqual([
    { name: 'فيزياء', student_id: student.id },
    { name: 'فيزياء 2', student_id: student.id },
  ]);
});

test('where groups are chosen, branches tell equal names apart, and groups of other terms are marked and come last', async () => {
  await query('delete from groups');
  const { tenantId, teacherId, subjectId, semesterId } = await make.group({ name: 'أحياء' });
  const shared = { teacherId, subjectId, semesterId };
  const over = await make.semester({ startDate: addDays(today(), -90), endDate: addDays(today(), -1) });
  await query('delete from groups');
  const begins = addDays(today(), 1);
  const ahead = await make.semester({ startDate: begins, endDate: addDays(today(), 90) });
  await make.group({ ...shared, name: 'أحياء ١', semesterId: over.id });
  await make.group({ ...shared, name: 'أحياء ٠', semesterId: ahead.id });
  for (const name of ['الدقي', 'فيصل']) {
    const branch = await make.row(schema.branches, { tenantId, name });
    await make.group({ ...shared, name: 'أحياء ٢', branchId: branch.id });
  }
  const from = await make.group({ ...shared, name: 'أحياء ١ 2' });
  const { studentId } = await make.enrolment({ groupId: from.id });
  const [teacher = '', subject = ''] = [
    (await api.teachers.list()).find(({ id }) => id === teacherId)?.name,
    (await api.subjects.list()).find(({ id }) => id === subjectId)?.name,
  ];

  const offered = async (label: string) => {
    await page.getByRole('combobox', { name: label }).click();
    await page.getByRole('option').first().waitFor();
    const options = await page.getByRole('option').allInnerTexts();
    await page.keyboard.press('Escape');
    const labels = options.map(text => text.replace(/[\u2066-\u2069]|\n.*| \(.*/g, ''));
    const others = labels.filter(label => label !== from.name);
    return [...others.slice(0, -2).sort(), ...others.slice(-2)];
  };
  const running = ['أحياء ٢ · الدقي', 'أحياء ٢ · فيصل'];
  const told = [...running, `أحياء ٠ · هتبدأ ${formatDay(begins)}`, 'أحياء ١ · الترم خلص'];

  await open('/bookings');
  await press('إضافة حجز');
  await pick('المادة', subject);
  await pick('المدرس', teacher);
  expect(await offered('المجموعة')).toEqual(told);

  await open('/booking-codes');
  await press('إنشاء كود');
  await pick('المدرس', teacher);
  await pick('المادة', subject);
  expect(await offered('المجموعة')).toEqual(told);

  await open(`/students/${studentId}?tab=subjects`);
  await press('نقل');
  expect(await offered('المجموعة الجديدة')).toEqual(told);
  await page.getByRole('combobox', { name: 'المجموعة الجديدة' }).click();
  await page.keyboard.type('أحياء ٠');
  await page.keyboard.press('Tab');
  await sees('ضيف له حجز من "الحجوزات" بدل النقل');

  await open('/attendance');
  await press('بدء جلسة');
  expect(await offered('المجموعة')).toEqual(told);
  const called = page.getByRole('combobox', { name: 'المجموعة' });
  await called.click();
  await page.keyboard.type('أحياء ١'); // the whole name of the one that is over
  await page.keyboard.press('Enter');
  await called.getByText(from.name).waitFor();

  await open('/booking');
  await fill({ 'اسم الطالب': 'سلمى رضا', 'هاتف ولي الأمر': '01112345678' });
  await pick('النوع', 'أنثى');
  await pick('الصف', 'أولى');
  for (const choice of [teacher, subject]) {
    await press('التالي');
    await button(choice).click();
  }
  await press('التالي');
  const groups = page.locator('button[aria-pressed]');
  const [first, last] = [begins, ahead.endDate].map(day => isolated(formatDate(day, 'ar')));
  await groups.getByText(`من ${first} لحد ${last}`).waitFor();
  const names = await groups.locator('> span:first-child').allInnerTexts();
  expect(names.map(name => name.replace(/[\u2066-\u2069]/g, ''))).toEqual([from.name, ...running, 'أحياء ٠']);
});
