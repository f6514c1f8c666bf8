import { utils, write } from '@e965/xlsx';
import { expect, test } from 'vitest';
import { type TextKey, type TextParams, translate } from '../common/texts.ts';
import { schema } from '../db/client.ts';
import { NEW_CENTRE, PASSWORD } from '../local/sample/index.ts';
import { createRandom } from '../local/sample/random.ts';
import { drawReceipt } from '../local/sample/receipt.ts';
import { startCentre } from './support/centre.ts';
import { downloadedCsv } from './support/download.ts';
import { personAt } from './support/person.ts';

/** A Saturday afternoon in Cairo. The group will meet on Saturdays and Tuesdays. */
const NOW = '2026-03-07T13:00:00Z';
const NEXT_LESSON = '2026-03-10';
const [TEACHER, SUBJECT, GRADE, SEMESTER] = ['هشام رفعت', 'فيزياء', 'أولى ثانوي', 'الترم الثاني'];
const GROUP = 'السبت والتلات';
/** The first two are imported, the third books today. */
const [SALMA, OMAR, MARIAM] = ['سلمى عادل', 'عمر حسام', 'مريم طارق'];
const FAMILY = { email: 'tarek@example.test', phone: '01012345678' };

const { ground, make, query } = await startCentre({ user: null, clock: NOW, timeZone: 'Africa/Cairo' });
await setDatabaseClock();
await ground.database.db.insert(schema.tenants).values(NEW_CENTRE);
const host = await ground.startHost({ env: { TENANT_ID: NEW_CENTRE.id } });
const page = await ground.openWindow(host, { firstRun: true });

const person = personAt(page);
const { goTo, showTab, press, submit, fill, pick, choose, attach } = person;
const { main, dialog, button, card, entry, row, sees, untilDrawn, figures } = person;
const t = (key: TextKey, params?: TextParams) => translate('ar', key, params);
const mailsWith = (words: string) =>
  ground.mail.messages.filter(({ text }) => text.includes(words)).map(({ to }) => to);

// The window is never reloaded, so that each page must show what was changed on others.
test("one centre's day, from its first start to the evening's reports", { timeout: 480_000 }, async () => {
  await createFirstAdministrator();
  await connectMailAndWhatsApp();
  await importTeachersAndStudents();
  await agreeOnCommission();
  await layOutTheTerm();
  await formGroup();
  await offerPaymentByWallet();
  await familyBooks();
  await approveBooking();
  await callTheRoll();
  await cancelNextLesson();
  await sellMembership();
  await sellNotes();
  await holdExam();
  await settleCommissions();
  await readReports();
  await readDashboard();
});

async function createFirstAdministrator() {
  await press('العربية');
  await press('يلا نبدأ');
  await sees(NEW_CENTRE.name);
  await fill({ اسمك: 'منى الشاذلي', 'كلمة السر': PASSWORD, 'تأكيد كلمة السر': PASSWORD });
  await page.keyboard.press('Enter');
  await sees('خلصت 0 من 6');
}

async function connectMailAndWhatsApp() {
  await goTo('الإعدادات');
  await page.getByLabel(t('settings.general.booking_otp')).click();
  await showTab('الإيميلات');
  await page.getByLabel(t('settings.emails.enable')).click();
  await fill({
    [t('settings.emails.host')]: '127.0.0.1',
    [t('settings.emails.port')]: String(ground.mail.port),
    [t('settings.emails.username')]: 'office@el-nour.test',
    [t('settings.emails.password')]: 'mail-password',
  });
  await press(t('settings.save_btn'));
  await sees(t('settings.toast.saved'));

  await showTab('التكاملات');
  await page.getByLabel(t('settings.integrations.whatsapp.enable')).click();
  await fill({
    [t('settings.integrations.whatsapp.instance_id')]: 'instance7',
    [t('settings.integrations.whatsapp.token')]: 'chat-token',
  });
  await button('حفظ').last().click();
  await sees(t('settings.integrations.whatsapp.toast_saved'));
}

async function importTeachersAndStudents() {
  await importSheet('المدرسين', [
    ['الاسم', 'النوع', 'التخصص', 'البريد الإلكتروني', 'التليفون', 'نسبة العمولة %'],
    [TEACHER, 'ذكر', SUBJECT, 'hesham@el-nour.test', '01001112233', 40],
    ['هالة منصور', 'أنثى', 'كيمياء', 'hala@el-nour.test', '01004445566', 35],
  ]);
  await untilDrawn(card(TEACHER).locator('img'));
  await importSheet('الطلاب', [
    ['الاسم بالكامل', 'تليفون ولي الأمر', 'الصف الدراسي'],
    [SALMA, 1112345678, GRADE], // a number: the spreadsheet has dropped the leading zero
    [OMAR, '01212345678', GRADE],
  ]);
}

async function importSheet(link: string, rows: (string | number)[][]) {
  const count = rows.length - 1;
  const buffer = write(utils.book_new(utils.aoa_to_sheet(rows)), { type: 'buffer', bookType: 'xlsx' });
  await goTo(link);
  await press(t('common.import'));
  await attach('list.xlsx', '', buffer);
  await press(t('bulk_import.import_btn', { count }));
  await sees(t('bulk_import.imported', { count }));
  await submit('إغلاق');
}

async function agreeOnCommission() {
  await goTo('المدرسين');
  await choose(card(TEACHER), 'تعديل');
  await pick('العمولة', 'نسبة من إيراد المجموعة');
  await submit('تحديث');
}

async function layOutTheTerm() {
  await goTo('البنية الدراسية');
  await press('إضافة ترم');
  await fill({ 'اسم الترم': SEMESTER, 'تاريخ البداية': '2026-02-07', 'تاريخ النهاية': '2026-06-04' });
  await submit('حفظ');
  await press('الصفوف');
  await main.getByRole('textbox').fill(GRADE);
  await press('إضافة');
  await entry(GRADE).waitFor();

  await goTo('المواد');
  await press('إضافة مادة');
  await fill({ 'اسم المادة': SUBJECT });
  await pick('الصف', GRADE);
  await dialog.getByRole('checkbox', { name: TEACHER }).click();
  await submit('حفظ');
}

async function formGroup() {
  await goTo('المجموعات');
  await press('إضافة مجموعة');
  await fill({ 'اسم المجموعة': GROUP, السعة: '10', 'الاشتراك الشهري للطالب (جنيه)': '500' });
  await pick('الترم', SEMESTER);
  await pick('المادة', SUBJECT);
  await pick('المدرس', TEACHER);
  for (const day of ['السبت', 'الثلاثاء']) {
    await press(day);
    await fill({ [`${day}: وقت البداية`]: '15:00', [`${day}: وقت النهاية`]: '17:00' });
  }
  await submit('إضافة المجموعة');

  for (const [seated, student] of [SALMA, OMAR].entries()) {
    await press('إضافة طالب');
    await dialog.getByRole('listitem').filter({ hasText: student }).getByRole('button').click();
    await card(GROUP)
      .getByText(`${seated + 1}/10`)
      .waitFor();
  }
}

async function offerPaymentByWallet() {
  await goTo('النماذج');
  await page.getByRole('switch', { name: 'محفظة' }).click();
  await fill({ 'تعليمات الدفع': 'حوّل على 01012345678' });
  await press('حفظ الإعدادات');
  await sees('تم حفظ الإعدادات بنجاح');
}

async function familyBooks() {
  await page.getByRole('link', { name: 'افتح النموذج' }).click();
  await fill({ الإيميل: FAMILY.email });
  await press('إرسال الكود');
  await page.getByLabel('كود التحقق').waitFor();
  await fill({ 'كود التحقق': ground.mail.messages.at(-1)?.subject.slice(-6) ?? '' });
  await press('تأكيد');

  await fill({ 'اسم الطالب': MARIAM, 'هاتف ولي الأمر': FAMILY.phone });
  await pick('النوع', 'أنثى');
  await pick('الصف', GRADE);
  for (const choice of [TEACHER, SUBJECT, GROUP]) {
    await press('التالي');
    await page.getByRole('button', { name: choice }).click();
  }
  await press('التالي');
  await button(/^محفظة/).click();
  await fill({ 'الرقم المرجعى': '55012' });
  await attach('receipt.png', 'image/png', Buffer.from(drawReceipt(createRandom(''))));
  await sees('receipt.png');
  await press('إرسال الطلب');
  await sees('تم إرسال الطلب!');
  await page.goBack();
}

async function approveBooking() {
  await goTo('طلبات الحجز');
  await sees(MARIAM);
  await press('عرض الإيصال');
  await untilDrawn(page.getByAltText('إثبات الدفع'));
  await submit('إغلاق');
  await press('تأكيد الدفع');
  await submit('تأكيد الدفع');
  await press('قبول');
  await sees('كود الحضور');
  const [{ code }] = await query(
    `select attendance_code as code from subscriptions join students on students.id = student_id where full_name = $1`,
    [MARIAM],
  );
  await expect.poll(() => mailsWith(code)).toEqual([FAMILY.email]);
}

async function callTheRoll() {
  await goTo('الحضور');
  await press('بدء جلسة');
  await pick('المجموعة', GROUP);
  await submit('ابدأ');
  for (const student of [SALMA, MARIAM]) await entry(student).getByRole('button', { name: 'حاضر' }).click();
  await sees('67% نسبة الحضور');
  await page.getByText('إغلاق', { exact: true }).click();
  await sees('الجلسة مقفولة.');
}

async function cancelNextLesson() {
  const reason = 'المدرس مسافر';
  await goTo('الجدول');
  await page.locator(`td[data-date="${NEXT_LESSON}"] .lesson-event`).click();
  await press('إلغاء الحصة');
  await fill({ السبب: reason });
  await press('تأكيد الإلغاء');
  await sees('تم إرسال الإشعارات لـ 3 طالب');
  await sees(`${GROUP} — ❌`);

  expect(mailsWith(reason)).toEqual([FAMILY.email]);
  const chats = ground.whatsApp.messages.filter(({ body }) => body.includes(reason));
  expect(chats.map(({ to }) => to).sort()).toEqual(['201012345678', '201112345678', '201212345678']);
}

async function sellMembership() {
  await goTo('العضويات');
  await press('شريحة جديدة');
  await dialog.getByPlaceholder('Gold').fill('Gold');
  await fill({ 'خصم المنتجات': '10' });
  await pick('الطلبة بيدخلوا الشريحة إزاي', t('memberships.entry.paid'));
  await fill({ السعر: '600', المدة: '90' });
  await submit('حفظ');

  await openProfile(MARIAM, 'العضوية');
  await press('تخصيص شريحة');
  await fill({ المرجع: 'R-17' });
  await press('تسجيل البيع');
  await press('طباعة الإيصال');
  for (const line of [NEW_CENTRE.name, MARIAM, '600 جنيه', 'R-17']) await sees(line, dialog);
  await submit('إغلاق');
}

async function openProfile(student: string, tab: string) {
  await goTo('الطلاب');
  await main.getByText(student).click();
  await showTab(tab);
}

/** Sells two for 50 pounds each, with a member's discount of 10%. */
async function sellNotes() {
  await goTo('المنتجات');
  await press('منتج جديد');
  await fill({ 'الاسم (عربي)': 'مذكرة', السعر: '50', 'المخزون الافتتاحي': '20' });
  await submit('حفظ');

  await openProfile(MARIAM, 'مبيعات المنتجات');
  await press('بيع لطالب');
  await pick('المنتج', 'مذكرة');
  await fill({ الكمية: '2' });
  await submit('تسجيل البيع');
  await goTo('المنتجات');
  await page.getByRole('cell', { name: '18', exact: true }).waitFor();
}

async function holdExam() {
  await goTo('الامتحانات');
  await press('امتحان جديد');
  await fill({ 'العنوان (عربي)': 'امتحان مارس' });
  await pick('المادة', SUBJECT);
  await pick('المجموعة', GROUP);
  await submit('إنشاء');
  await showTab('الأسئلة');
  await press('إلصاق مجموعة MCQs');
  await dialog.getByRole('textbox').fill('$F = ma$ قانون مين؟\nنيوتن*\nأوم\n\nوحدة الشغل؟\nوات\nجول*');
  await submit('إضافة 2 سؤال');
  await page.locator('.katex').first().waitFor();
  await press('انشر');
  await button('اقفل الامتحان').waitFor();

  await portalRecordsAttempt(MARIAM);
  await showTab('النتايج');
  await row(MARIAM).getByText('1 / 2').waitFor();
}

/** Stores a paper as the exam portal does. One answer is right, the other missing. */
async function portalRecordsAttempt(student: string) {
  const [{ examId, totalMarks }] = await query(
    'select id as "examId", total_marks as "totalMarks" from exams',
  );
  const [{ id: right, answer }] = await query(
    'select id, correct_answer as answer from exam_questions limit 1',
  );
  const [{ id: studentId }] = await query('select id from students where full_name = $1', [student]);
  await make.row(schema.examAttempts, {
    tenantId: NEW_CENTRE.id,
    examId,
    studentId,
    sessionToken: 'portal',
    status: 'submitted',
    totalMarks,
    answers: { [right]: answer },
    score: 1,
  });
}

/** The teacher gets 40% of three fees of 500 pounds. */
async function settleCommissions() {
  await goTo('التقارير', 'عمولات المدرسين');
  await press('الشهر ده');
  await press('احتساب');
  await sees('600 جنيه', card(TEACHER));
  await card(TEACHER).getByRole('button', { name: 'تحديد كـ مدفوع' }).click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'تحديد كـ مدفوع' }).click(); // the month still runs
  await expect.poll(figures).toContain('مدفوع 600 جنيه 1 مدرس');
}

async function readReports() {
  await showTab('نظرة عامة');
  await expect
    .poll(figures)
    .toEqual(['الطلاب 3', 'المدرسين 2', 'المواد 1', 'المجموعات 1', 'التسجيلات النشطة 3']);
  await sees('مقبولة 1');
  await sees('2 تسجيلات الحضور • 1 جلسات الحضور');
  await sees('2026-03', page.locator('.recharts-wrapper'));

  await showTab('حسب المجموعة');
  await card(GROUP).waitFor();
  const { lines } = await downloadedCsv(button('تصدير CSV'));
  expect(lines.slice(1)).toEqual([`${GROUP},${SUBJECT},${TEACHER},offline,10,3,30%,67%`]);

  await showTab('مبيعات المنتجات');
  await page.getByRole('row', { name: 'مذكرة 2 90.00' }).waitFor();
}

async function readDashboard() {
  const section = (name: string) => page.locator('section', { has: page.getByRole('heading', { name }) });
  await goTo('لوحة التحكم');
  await expect
    .poll(figures)
    .toEqual([
      'إجمالي الطلاب 3 0 في الترم السابق',
      'الاشتراكات النشطة 3 من 10 مقعد',
      'نسبة الإشغال 30% \u20683 / 10\u2069 متشغلة',
      `أعلى مادة 3 ${SUBJECT}`,
    ]);
  await page.getByRole('row', { name: `${TEACHER} ${SUBJECT} 3 1 30%` }).waitFor();
  await press('الفصل الحالي');
  await sees('600', section('عمولات المدرسين'));
  await sees('مفيش طلبات معلّقة');
  await section('مقارنة الترمات').getByText('3', { exact: true }).waitFor();
  await sees(`قبل طلب حجز من ${MARIAM}`, section('النشاط الأخير'));
}

/** Reports use times that come from the database's clock, so this sets it to the host's day. */
async function setDatabaseClock() {
  const [{ name }] = await query('select current_database() as name');
  const stamps = await query(
    `select format('alter table %I alter %I set default public.now();', table_name, column_name) as change
     from information_schema.columns where table_schema = 'public' and column_default = 'now()'`,
  );
  await query(
    `create function public.now() returns timestamptz stable
       return pg_catalog.now() + interval '${Date.parse(NOW) - Date.now()} milliseconds';
     alter database "${name}" set search_path = public, pg_catalog;
     ${stamps.map(({ change }) => change).join('')}`,
  );
}
