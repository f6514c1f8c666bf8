import { readFile } from 'node:fs/promises';
import { expect, onTestFinished, test } from 'vitest';
import { DAY_MS } from '../common/day.ts';
import defaults from '../common/default-booking-form.json' with { type: 'json' };
import { schema } from '../db/client.ts';
import { createRandom } from '../local/sample/random.ts';
import { drawReceipt } from '../local/sample/receipt.ts';
import { startScreens } from './support/centre.ts';
import { tryPictures } from './support/pictures.ts';

const { ground, api, make, query, page, open, button, pick, becomeUniversity } = await startScreens();
await ground.pointAtStandIns();

const [teacher, subject] = [await make.teacher({ name: 'هشام' }), await make.subject({ name: 'فيزياء' })];
const taught = { teacherId: teacher.id, subjectId: subject.id };
const girls = await make.group({ ...taught, name: 'بنات', gender: 'female', capacity: 1 });
await make.group({ ...taught, name: 'بنين', gender: 'male' });
await api.grades.create({ name: 'أولى' });

const setSettings = (value: object) => query('update center_settings set value = value || $1', [value]);
const seats = () => query(`select attendance_code as code from subscriptions where status = 'active'`);

async function enterMailedCode() {
  await button('إرسال الكود').click();
  await page.getByLabel('كود التحقق').waitFor();
  await page.getByLabel('كود التحقق').fill(ground.mail.messages.at(-1)?.subject.slice(-6) ?? '');
  await button('تأكيد').click();
}

async function fillIn(name: string, parentPhone: string, gender = 'أنثى') {
  await page.getByLabel('اسم الطالب').fill(name);
  await page.getByLabel('هاتف ولي الأمر').fill('0101');
  await pick('النوع', gender);
  await pick('الصف', 'أولى');
  await button('التالي').click();
  await page.getByText('هاتف ولي الأمر: رقم تليفون غير صحيح').waitFor();
  await page.getByLabel('هاتف ولي الأمر').fill(parentPhone);
  for (const choice of ['هشام', 'فيزياء', /^بنات/]) {
    await button('التالي').click();
    await button(choice).click();
  }
  expect(await button(/^بنين/).count()).toBe(0);
  await button('التالي').click();
}

function sizeAndEdge(image: Element): [number, number] {
  const { width, right } = image.getBoundingClientRect();
  return [width, right];
}

test('a family books on a phone, staff confirm and approve, and the mailed link frees the seat', async () => {
  await api.formConfig.save({ config: { paymentSettings: { vodafoneCashEnabled: true } } });
  await setSettings({ bookingEmailOtpRequired: true, paymentsEnabled: true });
  await page.setViewportSize({ width: 360, height: 740 });
  await open('/alpha/booking', { language: 'en', theme: 'dark' });
  await button('عربي').click();

  await page.getByLabel('الإيميل').fill('Mona@example.test');
  await enterMailedCode();
  await fillIn('مريم طارق', '01012345678');

  await button(/^محفظة/).click();
  await page.getByLabel('الرقم المرجعى').fill('55012');
  // The file is made in the page, since sending 10 MB there takes seconds.
  await page.locator('.drop-zone').evaluate(zone => {
    const dataTransfer = new DataTransfer();
    dataTransfer.items.add(new File([new Uint8Array(10 * 2 ** 20 + 1)], 'huge.png', { type: 'image/png' }));
    zone.dispatchEvent(new DragEvent('drop', { dataTransfer, bubbles: true }));
  });
  await page.getByRole('alert').getByText('10').waitFor();
  const remove = button('إزالة');
  await tryPictures(page, {
    picker: page.locator('[type=file]'),
    preview: page.locator('.well img'),
    refusal: page.getByRole('alert'),
    takeBack: async () => (await remove.count()) && remove.click(),
  });
  const buffer = drawReceipt(createRandom(''));
  const name = 'Screenshot_2026-03-01-17-01-22-123_com.wallet.app.png';
  await page.setInputFiles('[type=file]', { name, mimeType: 'image/png', buffer });
  // An Arabic page can't be scrolled to the left of its content, so nothing may stick out there.
  expect((await page.getByText(name).boundingBox())?.x).toBeGreaterThan(0);
  expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBeLessThanOrEqual(360);
  await button('إرسال الطلب').click();
  await page.getByText('تم إرسال الطلب!').waitFor();

  await page.setViewportSize({ width: 1400, height: 900 });
  await open('/booking-requests');
  await page.getByText('+201012345678').waitFor();
  await page.getByTitle('أكد الدفع قبل القبول').waitFor();
  expect(await button('قبول').isDisabled()).toBe(true);
  await button('تأكيد الدفع').click();
  const dialog = page.getByRole('dialog');
  await dialog.getByRole('button', { name: 'عرض الإيصال' }).click();
  const proof = page.getByRole('dialog', { name: 'مريم طارق' });
  await proof.getByText('55012').waitFor();
  const photo = proof.getByAltText('إثبات الدفع');
  const [small, edge] = await photo.evaluate(sizeAndEdge);
  await photo.click({ position: { x: small - 5, y: 5 } });
  const [large, edgeAfter] = await photo.evaluate(sizeAndEdge);
  expect(large).toBeGreaterThan(2 * small);
  expect(Math.abs(edgeAfter - edge)).toBeLessThan(20); // what was pressed is still below the mouse
  await photo.dblclick();
  expect(await photo.evaluate(sizeAndEdge)).toEqual([small, edge]);
  const [download] = await Promise.all([
    page.waitForEvent('download'),
    page.getByRole('link', { name: /تحميل|تنزيل/ }).click(),
  ]);
  expect(buffer.equals(await readFile(await download.path()))).toBe(true);
  await button('إغلاق').click();
  await dialog.getByRole('button', { name: 'تأكيد الدفع' }).click();
  await button('قبول').click();
  await page.getByText('لينك الإلغاء').waitFor();
  const [{ code }] = await seats();
  await page.getByText(`تم القبول · كود الحضور: ${code}`).waitFor();

  await expect.poll(() => ground.mail.messages.at(-1)?.text).toContain(code);
  const mail = ground.mail.messages.at(-1);
  expect(mail?.to).toBe('mona@example.test');
  await open(mail?.text.match(/#(\/booking\/cancel\/\S+)/)?.[1] ?? '');
  await page
    .getByRole('timer')
    .getByText(/^23:5\d:\d\d$/)
    .waitFor();
  await button('إلغاء الحجز').click();
  await button('نعم، ألغِ').click();
  await page.getByRole('heading', { name: 'تم إلغاء الحجز' }).waitFor();
  expect(await seats()).toEqual([]);
});

test('a code that staff generate enrols at once, and a mistyped one costs the family none of its answers', async () => {
  await setSettings({ bookingEmailOtpRequired: true });
  const options = ['ولد', 'بنت'].map((label, at) => ({ label, value: `opt_${at}` })); // as the builder makes new ones
  const fields = defaults.fields.map(field => (field.id === 'field_gender' ? { ...field, options } : field));
  await api.formConfig.save({ config: { ...(await api.formConfig.get()), fields } });
  await open('/booking-codes');
  await button('إنشاء أكواد بالجملة').click();
  await pick('المدرس', 'هشام');
  await pick('المادة', 'فيزياء');
  await pick('المجموعة', 'بنات');
  await button('إنشاء 10').click();
  await page.getByText('الأكواد (10)').waitFor();
  const [{ code, groupId } = {}] = await api.bookingCodes.list();
  expect([code, groupId]).toEqual([expect.stringMatching(/^BK-\d{4}-[A-Z0-9]{8}$/), girls.id]);

  await page.evaluate(() => {
    navigator.clipboard.writeText = () => Promise.reject(new Error('refused'));
  });
  await page.getByRole('row').nth(1).getByRole('button', { name: 'إجراءات' }).click();
  await page.getByRole('menuitem', { name: 'نسخ' }).click();
  await page.locator('[data-sonner-toast][data-type=error]').waitFor();

  await open('/booking');
  await page.getByLabel('الإيميل').fill('family-before@example.test');
  await enterMailedCode();
  await fillIn('ليلى سامح', '01112345679', 'بنت');
  await button('تغيير الإيميل').click();
  expect(await page.getByLabel('الإيميل').inputValue()).toBe('');
  await page.getByLabel('الإيميل').fill('jana@example.test');
  await enterMailedCode();
  await fillIn('جنى أبو زيد', '01112345678', 'بنت');
  await button(/^كود الحجز/).click();
  for (const typed of ['BK-WRONG', code ?? '']) {
    await page.getByLabel('ادخل كود الحجز').fill(typed);
    await button('إرسال الطلب').click();
    await page.getByText(typed === code ? 'بياناتك محفوظة' : 'كود الحجز غير صحيح.').waitFor();
  }
  await enterMailedCode();
  await page.getByText('كود الحضور بتاعك').waitFor();
  await page.getByText((await seats())[0].code).waitFor();
  expect(
    await query('select student_gender as gender from booking_requests where payment_reference = $1', [code]),
  ).toEqual([{ gender: 'female' }]);

  await button('احجز لطالب تاني').click();
  await page.getByLabel('الإيميل').waitFor();
  await page.getByRole('link', { name: 'رجوع للبرنامج' }).click();
  await button('حفظ الإعدادات').waitFor();
});

test('a family sees a group’s new hours, and is not asked to pay for a seat that the desk has just given away', async () => {
  await api.formConfig.save({ config: { fields: [] } });
  await setSettings({ bookingEmailOtpRequired: false });
  const choose = { teacherId: (await make.teacher({ name: 'سها' })).id, subjectId: subject.id };
  const [last, full] = [
    await make.group({ ...choose, name: 'السبت', capacity: 1 }),
    await make.group({ ...choose, name: 'الأحد', capacity: 1 }),
  ];
  await make.enrolment({ groupId: full.id });
  await make.group({ ...choose, name: 'الاتنين' });
  const begin = (hour: string) =>
    query('update groups set schedule_json = schedule_json || $1', [{ start_time: hour }]);
  await open('/booking');
  await button('التالي').click();
  await button('سها').waitFor();
  await begin('15:10');
  for (const choice of ['سها', 'فيزياء']) {
    await button(choice).click();
    await button('التالي').click();
  }
  await button(/^السبت.*15:10/).click();
  expect(await button(/^الأحد/).count()).toBe(0);
  const tier = { name: 'ذهبي', rank: 1, priorityBooking: true, priorityBookingExtraSeats: 1 };
  const { id: tierId } = await make.row(schema.membershipTiers, tier);
  const { studentId } = await make.enrolment({ groupId: last.id });
  await make.enrolment({ groupId: last.id });
  await make.row(schema.studentMemberships, { studentId, tierId });

  await button('التالي').click();
  await page.getByText('المجموعة مكتملة. اختر مجموعة أخرى.').waitFor();
  expect(await button(/^السبت/).count()).toBe(0);
  await button(/^الأحد.*لأصحاب العضويات بس/).waitFor();
  await button(/^الاتنين/).click();
  await begin('15:20');
  await button('التالي').click();
  await button(/^كود الحجز/).waitFor();
  await button('السابق').click();
  await button(/^الاتنين.*15:20/).waitFor();

  await open('/booking-codes');
  await button('إنشاء كود').first().click();
  await pick('المدرس', 'سها');
  await pick('المادة', 'فيزياء');
  await pick('المجموعة', 'الأحد (سعة 1) · لأصحاب العضويات بس');
});

test('the approval asks which child a name in another script means, and then whose address it is', async () => {
  const { id: requestedGroupId, subjectId } = await make.group();
  const parentPhone = '+201212345671';
  const [brother, child] = [
    await make.student({ fullName: 'محمود شادي', phone: null, parentPhone, email: null }),
    await make.student({ fullName: 'محمد شادي', phone: null, parentPhone, email: null }),
  ];
  const wish = { requestedGroupId, subjectId, parentPhone, parentEmail: 'shady.family@example.test' };
  const { id } = await make.row(schema.bookingRequests, { ...wish, studentName: 'Mohamed Shady' });
  await open('/booking-requests');
  const request = page.getByRole('row').filter({ hasText: 'Mohamed Shady' });
  const question = page.getByRole('alertdialog');
  await request.getByRole('button', { name: 'قبول' }).click();
  await question.getByText(brother.fullName).waitFor();
  await page.keyboard.press('Enter'); // pressed twice, say
  await page.keyboard.press('Escape');
  await question.waitFor({ state: 'detached' });
  expect(await api.bookingRequests.get(id)).toMatchObject({ status: 'pending' });

  await request.getByRole('button', { name: 'قبول' }).click();
  await question.getByRole('button', { name: child.fullName }).click();
  await question.getByRole('button', { name: 'أيوه، احفظه واقبل' }).click();
  await request.getByText('مقبولة').waitFor();
  expect(await api.students.get(child.id)).toMatchObject({ email: wish.parentEmail });
  expect(Object.keys(await api.students.listActiveEnrollments([brother.id, child.id]))).toEqual([child.id]);
});

test('in a university, the approval asks about a student who comes back with a new number, and whether the address is his', async () => {
  await becomeUniversity();
  const { id: requestedGroupId, subjectId } = await make.group();
  const studentName = 'Omar Tarek Sami';
  const about = { faculty: 'هندسة', academicYear: 'تانية', grade: null, parentPhone: null, email: null };
  const known = await make.student({ fullName: studentName, phone: '01012345672', ...about });
  const wish = { requestedGroupId, subjectId, studentPhone: '+201112345672', parentPhone: '' };
  await make.row(schema.bookingRequests, { ...wish, studentName, parentEmail: 'omar@student.test' });
  await open('/booking-requests');
  const request = page.getByRole('row').filter({ hasText: studentName });
  const question = page.getByRole('alertdialog');
  await request.getByRole('button', { name: 'قبول' }).click();
  const former = question.getByRole('button', { name: /هندسة.*تانية/ });
  await former.waitFor();
  await page.keyboard.type(' Adel'); // for the search, say
  await page.mouse.click(5, 5); // on the next request
  await former.click();
  await question.getByText(/بتاع .*Omar Tarek Sami.* شخصيًا؟/).waitFor();
  await question.getByRole('button', { name: 'أيوه، احفظه واقبل' }).click();
  await request.getByText('مقبولة').waitFor();
  const stored = { phone: wish.studentPhone, email: 'omar@student.test' };
  expect(await api.students.get(known.id)).toMatchObject(stored);

  await api.students.update(known.id, { email: null });
  const stranger = { studentPhone: '+201212345672', parentEmail: 'stranger@student.test' };
  await make.row(schema.bookingRequests, { ...wish, studentName, ...stranger });
  await open('/booking-requests');
  await request.getByRole('button', { name: 'قبول' }).click();
  await former.click();
  await question.getByRole('button', { name: 'اقبل من غيره' }).click();
  await request.getByText('مقبولة').waitFor();
  expect(await api.students.get(known.id)).toMatchObject({ ...stored, email: null });
});

test('approving several families at once asks about them one after the other', async () => {
  const { id: requestedGroupId, subjectId } = await make.group({ capacity: 0 });
  const children = [];
  for (const [i, fullName] of ['كريم ماهر', 'حازم ماهر'].entries()) {
    const parentPhone = `+20121234568${i}`;
    children.push(await make.student({ fullName, phone: null, parentPhone }));
    const wish = { requestedGroupId, subjectId, parentPhone, studentName: `Child Maher ${i}` };
    await make.row(schema.bookingRequests, wish);
  }
  await open('/booking-requests');
  const requests = page.getByRole('row').filter({ hasText: 'Maher' });
  await requests.nth(1).waitFor();
  await requests
    .getByRole('button', { name: 'قبول' })
    .evaluateAll((buttons: HTMLElement[]) => buttons.map(button => button.click()));
  const question = page.getByRole('alertdialog');
  await Promise.all(children.map(({ fullName }) => question.getByRole('button', { name: fullName }).click()));
  const ids = children.map(({ id }) => id);
  await expect.poll(async () => Object.keys(await api.students.listActiveEnrollments(ids))).toHaveLength(2);
});

test('before a known child gets an address from a booking, the desk is asked whose it is', async () => {
  const group = await make.group();
  const child = { parentPhone: '+201212345670', requestedGroupId: group.id, subjectId: group.subjectId };
  const { parentPhone } = child;
  const known = await make.student({ fullName: 'جنى ماهر', phone: null, parentPhone, email: null });
  const { id } = await make.row(schema.bookingRequests, {
    ...child,
    studentName: known.fullName,
    parentEmail: 'gana.family@example.test',
  });
  await open('/booking-requests');
  const request = page.getByRole('row').filter({ hasText: 'gana.family@example.test' });
  const question = page.getByRole('alertdialog');
  await request.getByRole('button', { name: 'قبول' }).click();
  await question.getByText('gana.family@example.test').waitFor();
  await page.keyboard.press('Enter'); // pressed twice, say
  await page.keyboard.press('Escape');
  await question.waitFor({ state: 'detached' });
  expect(await api.bookingRequests.get(id)).toMatchObject({ status: 'pending' });

  await request.getByRole('button', { name: 'قبول' }).click();
  await question.getByRole('button', { name: 'اقبل من غيره' }).click();
  await request.getByText('مقبولة').waitFor();
  expect(await api.students.get(known.id)).toMatchObject({ email: null });
});

test('before a request gives a child a second seat in a subject, the desk is asked, also if it clicks on', async () => {
  const [wanted, other] = [
    await make.group({ ...taught, name: 'سبت 4' }),
    await make.group({ ...taught, name: 'تلات 6' }),
  ];
  const child = await make.student({ fullName: 'ملك حاتم', phone: null });
  await make.enrolment({ groupId: other.id, studentId: child.id });
  await make.row(schema.bookingRequests, {
    studentName: child.fullName,
    parentPhone: child.parentPhone ?? '',
    requestedGroupId: wanted.id,
  });
  await open('/booking-requests');
  const request = page.getByRole('row').filter({ hasText: child.fullName });
  const question = page.getByRole('alertdialog');
  await request.getByRole('button', { name: 'قبول' }).click();
  await question.getByRole('heading', { name: other.name }).waitFor();
  await page.keyboard.press('ArrowDown'); // whoever presses it has seen the question
  await page.mouse.click(5, 5);
  await question.getByRole('button', { name: 'اقبل برضه' }).click();
  await request.getByText('مقبولة').waitFor();
  expect(await api.students.listActiveEnrollments([child.id])).toMatchObject({
    [child.id]: [{ groupId: other.id }, { groupId: wanted.id }],
  });
});

test('who would pass over families that asked first is asked, once for a group', async () => {
  const group = await make.group({ ...taught, name: 'حد 5', capacity: 2 });
  for (const hour of [1, 2, 3, 4])
    await make.row(schema.bookingRequests, {
      studentName: `منتظر ${hour}`,
      parentPhone: `+2012123459${hour}0`,
      requestedGroupId: group.id,
      createdAt: new Date(Date.UTC(2024, 0, 1, hour)),
    });
  await open('/booking-requests');
  const approvalsOf = (names: RegExp) =>
    page.getByRole('row').filter({ hasText: names }).getByRole('button', { name: 'قبول' });
  const question = page.getByRole('alertdialog');
  await approvalsOf(/منتظر 4/).click();
  await question
    .getByRole('heading', { name: 'طلبات أقدم مستنية المجموعة دي: 3، والأماكن اللي هتفضل بعد الطلب ده: 1' })
    .waitFor();
  expect(await question.innerText()).toMatch(/منتظر 1.*منتظر 2.*منتظر 3/);
  await question.getByRole('button', { name: 'إلغاء' }).click();
  await question.waitFor({ state: 'detached' });
  expect(await api.bookingRequests.countWaiting(group.id)).toBe(4);

  await approvalsOf(/منتظر [34]/).evaluateAll((buttons: HTMLElement[]) =>
    buttons.map(button => button.click()),
  );
  await question.getByRole('button', { name: 'اقبل برضه' }).click();
  await expect.poll(() => api.bookingRequests.countWaiting(group.id)).toBe(2);
  expect(await question.count()).toBe(0);
});

test('rejecting a request that a colleague has just approved is refused, and the child keeps his seat', async () => {
  const group = await make.group();
  const wish = { subjectId: group.subjectId, requestedGroupId: group.id };
  const child = { studentName: 'كريم فؤاد', parentPhone: '+201212345678' };
  await open('/booking-requests');
  await page.getByPlaceholder('بحث...').last().fill('كريم');
  const { id } = await make.row(schema.bookingRequests, { ...child, ...wish });
  await page.getByRole('link', { name: 'طلبات الحجز' }).click(); // reloads the open page
  const request = page.getByRole('row').filter({ hasText: child.studentName });
  await request.getByRole('button', { name: 'رفض' }).click();
  await api.bookingRequests.approve(id);
  await page.getByLabel('السبب').fill('مكرر');
  await button('تأكيد الرفض').click();
  await page.getByText('البيانات دي اتغيّرت').waitFor();
  await request.getByText('مقبولة').waitFor();
  expect(await page.getByRole('dialog').count()).toBe(0);
  expect(await api.bookingRequests.get(id)).toMatchObject({ status: 'approved' });
});

test('a receipt that one desk rejected is not confirmed at the other, whose list is an hour old', async () => {
  const wallet = {
    paymentMethod: 'e_wallet',
    paymentStatus: 'submitted',
    paymentReference: '77120',
  } as const;
  const child = { studentName: 'فريدة حسن', parentPhone: '+201512345678' };
  const { id } = await make.row(schema.bookingRequests, { ...child, ...wallet });
  await open('/booking-requests');
  const request = page.getByRole('row').filter({ hasText: child.studentName });
  await request.getByRole('button', { name: 'تأكيد الدفع' }).click();
  await api.bookingRequests.updatePayment(id, 'rejected', 'الإيصال قديم');

  const dialog = page.getByRole('dialog');
  const confirm = dialog.getByRole('button', { name: 'تأكيد الدفع' });
  await confirm.click();
  await page.getByText('البيانات دي اتغيّرت بعد ما ظهرت لك').waitFor();
  await dialog.getByText('مرفوض').waitFor();
  expect(await dialog.getByRole('textbox').inputValue()).toBe('الإيصال قديم');
  expect(await api.bookingRequests.get(id)).toMatchObject({ paymentStatus: 'rejected' });

  await confirm.click(); // after the warning
  await dialog.waitFor({ state: 'detached' });
  expect(await api.bookingRequests.get(id)).toMatchObject({ paymentStatus: 'confirmed' });
});

test('a child whose payment one desk rejected gets a seat at the other only if that is meant, and none where payments are confirmed first', async () => {
  const child = { studentName: 'يوسف هاني', parentPhone: '+201512345679' };
  const paid = { paymentMethod: 'e_wallet', paymentStatus: 'confirmed' } as const;
  const { id } = await make.row(schema.bookingRequests, { ...child, ...paid });
  await setSettings({ paymentsEnabled: true });
  await open('/booking-requests');
  const request = page.getByRole('row').filter({ hasText: child.studentName });
  await request.waitFor();
  await api.bookingRequests.updatePayment(id, 'rejected');
  await request.getByRole('button', { name: 'قبول' }).click();
  await page.getByText('لازم تأكيد الدفع قبل القبول').waitFor();

  await setSettings({ paymentRequireConfirmation: false });
  onTestFinished(async () => void (await setSettings({ paymentRequireConfirmation: true })));
  await api.bookingRequests.updatePayment(id, 'confirmed');
  await open('/booking-requests');
  await request.waitFor();
  await api.bookingRequests.updatePayment(id, 'rejected');
  await request.getByRole('button', { name: 'قبول' }).click();
  await page.getByRole('heading', { name: 'الدفع مرفوض. تقبل الطلب برضه؟' }).waitFor();
  expect(await api.bookingRequests.get(id)).toMatchObject({ status: 'pending' });
  await button('اقبل برضه').click();
  await request.getByText('مقبولة').waitFor();
  await request.getByText('مرفوض', { exact: true }).waitFor();
});

test('a receipt that was already confirmed for a neighbour is confirmed again only if the desk wants it', async () => {
  const transfer = { paymentMethod: 'e_wallet', paymentReference: '990188123' } as const;
  const neighbour = { studentName: 'سلمى فؤاد', parentPhone: '+201112345678', paymentStatus: 'confirmed' };
  const child = { studentName: 'جنى سامح', parentPhone: '+201212345678', paymentStatus: 'submitted' };
  await make.row(schema.bookingRequests, { ...transfer, ...neighbour } as never);
  const { id } = await make.row(schema.bookingRequests, { ...transfer, ...child } as never);
  await open('/booking-requests');
  const request = page.getByRole('row').filter({ hasText: child.studentName });
  await request.getByRole('button', { name: 'تأكيد الدفع' }).click();
  await page.getByText('لو رفضت الدفع، مفيش رسالة بتروح للأهل. كلّمهم على').waitFor();

  const confirm = page.getByRole('dialog').getByRole('button', { name: 'تأكيد الدفع' });
  const question = page.getByText(/رقم التحويل ده اتأكد قبل كده لـ .سلمى فؤاد/);
  await confirm.click();
  await question.waitFor();
  await page.getByRole('alertdialog').getByRole('button', { name: 'إلغاء' }).click();
  await question.waitFor({ state: 'detached' });
  expect(await api.bookingRequests.get(id)).toMatchObject({ paymentStatus: 'submitted' });

  // In the same dialog, a second press so soon would count as a double click.
  await button('إلغاء').click();
  await request.getByRole('button', { name: 'تأكيد الدفع' }).click();
  await confirm.click();
  await button('أكّد برضه').click();
  await page.getByText('تم تأكيد الدفع').waitFor();
  expect(await api.bookingRequests.get(id)).toMatchObject({ paymentStatus: 'confirmed' });
});

test('answers of any shape are listed, options by their labels, and a proof that is no plain image is not shown', async () => {
  const options = [{ label: 'Friend', labelAr: 'صديق', value: 'opt_1' }];
  const fields = [
    { id: 'b', type: 'multiSelect', options },
    { id: 'c', type: 'select', source: 'subjects' },
  ];
  await api.formConfig.save({ config: { fields } });
  await make.row(schema.bookingRequests, {
    studentName: 'غريب',
    parentPhone: '1',
    customAnswers: {
      a: null,
      b: { label: { x: 1 }, value: [{ y: 2 }, 'z', 'opt_1'] },
      c: { value: subject.id },
      d: { label: 'مين هيوصّله', value: 'opt_9', words: ['الأم'] },
    } as never,
    paymentProofUrl: 'javascript:alert(1)',
  });
  await open('/booking-requests');
  await page.getByText('{"y":2}, z, صديق').waitFor();
  await page.getByText('c: فيزياء').waitFor();
  await page.getByText('مين هيوصّله: الأم').waitFor();
  await button('عرض الإيصال').click();
  await button('إغلاق').waitFor();
  await page.getByRole('dialog').getByRole('status').waitFor({ state: 'detached' });
  expect(await page.getByRole('dialog').locator('img, a').count()).toBe(0);
});

test("a family is told what could not load, isn't held by a choice without options, and gets a new code at once", async () => {
  const asked = {
    id: 'field_1',
    type: 'select',
    source: 'custom',
    label: 'Q',
    labelAr: 'سؤال',
    required: true,
  };
  const gender = { id: 'field_gender', type: 'text', label: 'Gender', labelAr: 'النوع' };
  await api.formConfig.save({ config: { fields: [asked, gender] } });
  await setSettings({ bookingEmailOtpRequired: true });
  await query('alter table subjects rename to hidden');
  await open('/booking');
  const failure = page.getByRole('alert').filter({ hasText: 'فيه اختيارات ما اتحملتش' });
  await failure.waitFor().finally(() => query('alter table hidden rename to subjects'));
  await failure.getByRole('button').click();
  await failure.waitFor({ state: 'detached' });

  await page.getByLabel('الإيميل').fill('omar@example.test');
  await button('إرسال الكود').click();
  const right = () => ground.mail.messages.at(-1)?.subject.slice(-6) ?? '';
  await page.getByLabel('كود التحقق').waitFor();
  const wrong = right() === '000000' ? '111111' : '000000';
  for (const left of ['4 محاولات', '3 محاولات', '2 محاولات', '1 محاولات', 'اطلب كود جديد']) {
    await page.getByLabel('كود التحقق').fill(wrong);
    await button('تأكيد').click();
    await page.getByRole('alert').getByText(left).waitFor();
  }
  await button('إعادة إرسال الكود').click();
  await expect.poll(() => page.getByLabel('كود التحقق').inputValue()).toBe('');
  await page.getByLabel('كود التحقق').fill(right());
  await button('تأكيد').click();
  await page.getByLabel('سؤال').waitFor();
  await page.getByLabel('النوع').fill('مش محدد'); // an unknown answer doesn't hide groups
  for (const choice of ['هشام', 'فيزياء', /^بنين/]) {
    await button('التالي').click();
    await button(choice).click();
  }
});

test('the builder saves only over a form that it has loaded, and keeps what it does not know', async () => {
  const wallet = { vodafoneCashEnabled: true, vodafoneCashInstructions: '01005550123' }; // the e-wallet's older name
  await api.formConfig.save({
    config: { fields: [], paymentSettings: wallet, advancedSettings: { later: 1 } },
  });
  await query('alter table form_configs rename to hidden');
  await open('/forms');
  const failure = page.getByRole('alert').filter({ hasText: 'فشل تحميل نموذج الحجز' });
  await failure.waitFor();
  expect(await button('حفظ الإعدادات').isDisabled()).toBe(true);

  await query('alter table hidden rename to form_configs');
  await failure.getByRole('button').click();
  await page.getByText('من غير سؤال إجباري عن اسم الطالب').waitFor();
  await button('إضافة حقل').click();
  await page.getByLabel('الاسم (EN)').and(page.locator(':focus')).waitFor();
  await page.keyboard.type('School bus');
  await pick('نوع الحقل', 'اختيار واحد');
  await button('إضافة خيار').click();
  await page.keyboard.type('Yes');
  await page.getByRole('button', { name: 'الصف', exact: true }).click();
  await page.getByLabel('الاسم (AR)').last().fill('المدرسة');
  await page.getByText('الإجابة بتتسجل في خانة «الصف»').waitFor();
  await query('alter table form_configs rename to hidden');
  await button('حفظ الإعدادات').click();
  await page.getByText('فشل الحفظ').waitFor();
  expect(await page.evaluate(() => localStorage.morvelo_form_config)).not.toContain('opt_1');

  await query('alter table hidden rename to form_configs');
  await button('حفظ الإعدادات').click();
  await page.getByText('تم حفظ الإعدادات بنجاح').waitFor();
  expect(await api.formConfig.get()).toMatchObject({
    fields: [
      {
        label: 'School bus',
        type: 'select',
        source: 'custom',
        options: [{ value: 'opt_1' }, { label: 'Yes' }],
      },
      { id: 'field_grade', source: 'grades' },
    ],
    paymentSettings: { ...wallet, eWalletEnabled: true, eWalletInstructions: '01005550123' },
    advancedSettings: { later: 1, showLabels: true },
  });
});

test('whoever offers the wallet is told which switch lets nobody in unpaid, and led to it', async () => {
  await setSettings({ paymentsEnabled: false });
  await api.formConfig.save({ config: { paymentSettings: { eWalletEnabled: false } } });
  await open('/forms');
  const wallet = page.getByRole('switch', { name: /^محفظة/ });
  const warning = page.getByText('شغّل «المدفوعات» من الإعدادات');
  await wallet.click();
  await warning.waitFor();
  await wallet.click();
  await warning.waitFor({ state: 'detached' });

  await api.formConfig.save({ config: { paymentSettings: { eWalletEnabled: true } } });
  await page.reload();
  await warning.waitFor();
  await page.getByRole('link', { name: 'بوابات الدفع' }).click();
  await page.getByRole('switch', { name: 'المدفوعات' }).click();
  await page.getByText('مفعّل', { exact: true }).waitFor();
  expect(await page.getByText('مفيش ولا طريقة دفع شغّالة').count()).toBe(0);
});

test('in a university, the builder only warns if neither the student nor a parent must give a number', async () => {
  await becomeUniversity();
  const fields = [{ id: 'field_phone', type: 'phone', label: 'Phone', labelAr: 'هاتف', required: false }];
  await api.formConfig.save({ config: { fields } });
  await open('/forms');
  const warning = page.getByText('من غير سؤال إجباري عن رقم تليفون');
  await warning.waitFor();
  await page.getByRole('switch', { name: 'مطلوب' }).click();
  await warning.waitFor({ state: 'detached' });
});

test('a lost connection is not blamed on the cancel link, and a family is never shown how it failed', async () => {
  ground.database.cut();
  await open('/booking/cancel/any');
  await page
    .getByText('تعذر تحميل الحجز')
    .waitFor()
    .finally(() => ground.database.resume());
  expect(await page.getByText('رابط غير صالح').count()).toBe(0);
  await button('حاول تاني').click();
  await page.getByRole('heading', { name: 'رابط غير صالح' }).waitFor();
});

test('decided requests keep their places, with what the family needs, until the list is searched', async () => {
  const group = await make.group({ name: 'الكيمياء العضوية - مراجعة ليلة الامتحان - القاعة الكبيرة' });
  const wish = { requestedGroupId: group.id, subjectId: group.subjectId };
  const names = ['سارة شاهين', 'زياد النجار', 'حبيبة شريف', 'مالك شريف', 'يحيى شاهين', 'لارا شاهين'];
  for (const [i, studentName] of names.entries())
    await make.row(schema.bookingRequests, { ...wish, studentName, parentPhone: `+20105555010${i}` });
  await open('/booking-requests');
  const request = (name: string) => page.getByRole('row').filter({ hasText: name });
  const places = () =>
    Promise.all(names.map(async name => [name, (await request(name).boundingBox())?.y] as const));
  const press = (name: string, action: string) => request(name).getByRole('button', { name: action }).click();
  await page.setViewportSize({ width: 1366, height: 1300 }); // a laptop's width, and nothing scrolls
  onTestFinished(() => page.setViewportSize({ width: 1400, height: 900 }));
  await request('سارة').getByText('السبت، الثلاثاء 16:00–17:30').waitFor();
  await request('سارة')
    .getByText(/^من .* لحد /)
    .waitFor();
  const hidden = ({ scrollWidth, clientWidth }: Element) => scrollWidth - clientWidth;
  expect(await page.locator('.table-wrap').evaluate(hidden)).toBe(0);
  const before = await places();

  const colleague = `update booking_requests set status = 'rejected', review_note = $1 where student_name = $2`;
  await query(colleague, ['كلمنا ولي الأمر وقال إن المعاد مش مناسب '.repeat(4), 'زياد النجار']);
  await press('لارا', 'قبول');
  await request('لارا').getByText('كود الحضور').waitFor();
  await request('زياد').getByText('مرفوضة').waitFor();
  await press('يحيى', 'رفض');
  await page.getByLabel('السبب').fill('اتسجل مرتين، والطلب التاني فيه الرقم الصح');
  await button('تأكيد الرفض').click();
  await request('يحيى').getByRole('cell').first().getByText('اتسجل مرتين').waitFor();
  await query(
    `update booking_requests set parent_email = 'home@family.test' where student_name like any('{حبيبة%,مالك%}')`,
  );
  ground.mail.refuse('recipients');
  for (const name of ['حبيبة', 'مالك']) {
    await press(name, 'قبول');
    await request(name).getByText('كود الحضور').waitFor();
    await request(name).getByText('الإيميل موصلش').waitFor();
  }
  const failure = page.locator('.toast').filter({ hasText: 'إيميل التأكيد موصلش' });
  await failure.filter({ hasText: 'حبيبة شريف' }).filter({ hasText: 'مالك شريف' }).waitFor();
  expect(await places()).toEqual(before);

  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  await press('لارا', 'نسخ');
  const [{ token }] = await query(
    `select cancel_token as token from booking_requests where student_name = 'لارا شاهين'`,
  );
  await expect.poll(() => page.evaluate(() => navigator.clipboard.readText())).toContain(token);

  await page.getByPlaceholder('بحث...').last().fill('شاهين');
  await request('لارا').waitFor({ state: 'detached' });
  await press('سارة', 'قبول');
  await request('سارة').getByText('كود الحضور').waitFor();
  await page.getByRole('link', { name: 'طلبات الحجز', exact: true }).click(); // reloads the open page
  await request('سارة').waitFor({ state: 'detached' });
  await button('الكل').click();
  await page.getByPlaceholder('بحث...').last().fill('حبيبة');
  await request('حبيبة').getByText('الإيميل موصلش').waitFor();
});

test('a request names each day beside its hours, and its status can be read on a small laptop', async () => {
  const hours = { start_time: '16:00', end_time: '17:30' };
  const own = { ...hours, meeting_url: null };
  const group = await make.group({
    deliveryMode: 'hybrid',
    scheduleJson: {
      ...hours,
      days: ['Saturday', 'Sunday', 'Monday', 'Tuesday', 'Wednesday'],
      location: null,
    },
    hybridDaySettings: {
      saturday: { ...own, mode: 'online', location: null, start_time: '14:00', end_time: '15:30' },
      sunday: { ...own, mode: 'offline', location: 'القاعة الكبيرة في الدور التاني' },
    },
  });
  const wish = { requestedGroupId: group.id, subjectId: group.subjectId };
  await make.row(schema.bookingRequests, { ...wish, studentName: 'تالين', parentPhone: '+201055550300' });
  onTestFinished(() => page.setViewportSize({ width: 1400, height: 900 }));
  await page.setViewportSize({ width: 1280 - 17, height: 900 }); // this window has no scrollbar
  for (const [language, saturday, place] of [
    ['ar', 'السبت 14:00–15:30', 'أونلاين، بتوقيت القاهرة'],
    ['en', 'Sat 14:00–15:30', 'online, Cairo time'],
  ] as const) {
    await open('/booking-requests', { language });
    const request = page.getByRole('row').filter({ hasText: 'تالين' });
    await request.getByText(saturday, { exact: true }).waitFor();
    await request.getByText(place).waitFor();
    await request.getByText('القاعة الكبيرة').waitFor();
    expect(await request.evaluate(linesOfHours)).toEqual([true, true, true]);
    expect(await request.locator('td:nth-child(4) bdi:empty').count()).toBe(0); // it would show a dash
    expect(await request.evaluate(isStatusCovered)).toBe(false);
  }
});

/** Whether the last day before each of the group's hours is on their line. */
function linesOfHours(row: Element) {
  return Array.from(row.querySelectorAll('td:nth-child(4) bdi[dir=ltr]'), hours => {
    const days = document.createRange();
    days.setStart(hours.parentNode as Node, 0);
    days.setEndBefore(hours);
    return [...days.getClientRects()].at(-1)?.top === hours.getClientRects()[0]?.top;
  });
}

function isStatusCovered(row: Element) {
  const [status, buttons] = ['td:nth-last-child(2) .badge', 'td:last-child'].map(part =>
    row.querySelector(part)?.getBoundingClientRect(),
  ) as [DOMRect, DOMRect];
  return status.right > buttons.left && status.left < buttons.right;
}

test('a list of requests that was left open has in the morning what came in the night, and not what was decided', async () => {
  const ask = (studentName: string) =>
    make.row(schema.bookingRequests, { studentName, parentPhone: '+201055550200' });
  const request = (name: string) => page.getByRole('row').filter({ hasText: name });
  await ask('عالية فوزي');
  await open('/booking-requests');
  await request('عالية').waitFor();
  await query(`update booking_requests set status = 'rejected' where student_name = 'عالية فوزي'`);
  await ask('بسنت فوزي');
  onTestFinished(() => ground.setClock(null));
  await ground.setClock(new Date(Date.now() + DAY_MS));
  await request('بسنت').waitFor();
  expect(await request('عالية').count()).toBe(0);
});
