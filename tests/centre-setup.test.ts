/*
 * Drives a centre's screens in a browser through two long tests, both built on `ground` from
 * `startScreens`. The first works on the page that `startScreens` provides, with `mona` as a
 * second user of the same centre. The second inserts `NEW_CENTRE`, starts a host for it and acts
 * through `owner` in that host's window. Its steps pass nothing to each other directly: each one
 * picks up the page and the stored data as the step before left them, so their order matters.
 */
import { expect, test } from 'vitest';
import { type TextKey, type TextParams, translate } from '../common/texts.ts';
import { schema } from '../db/client.ts';
import { NEW_CENTRE, PASSWORD } from '../local/sample/index.ts';
import { startScreens } from './support/centre.ts';
import { personAt } from './support/person.ts';

/** A Saturday afternoon in Cairo. The new centre's group will meet on Tuesdays. */
const clock = '2026-03-07T13:00:00Z';
/**
 * The first Tuesday after the clock's Saturday: 7 March plus three days. It has to move whenever
 * `clock` does.
 */
const NEXT_LESSON = '2026-03-10';

const { ground, page, open, make, query, hostOf, dialog } = await startScreens({
  clock,
  timeZone: 'Africa/Cairo',
});

/**
 * Looks up the Arabic wording by key. The first test finds its controls this way, while the second
 * mostly spells out the words on the screen.
 */
const t = (key: TextKey, params?: TextParams) => translate('ar', key, params);
const main = page.getByRole('main');
/**
 * The name must match in full, so a longer label that contains the same words isn't pressed by
 * mistake. Buttons in a dialog need `dialog` passed as `within`.
 */
const press = (key: TextKey, within = main) =>
  within.getByRole('button', { name: t(key), exact: true }).click();
const told = (key: TextKey) => page.getByText(t(key), { exact: true }).waitFor();

/**
 * Enter goes to the field just filled and submits its form, so this has to be the last field
 * entered.
 */
async function send(field: TextKey, text: string) {
  await page.getByLabel(t(field), { exact: true }).fill(text);
  await page.keyboard.press('Enter');
}

async function sendTestMessages() {
  await ground.pointAtStandIns();
  await open('/settings?tab=emails');
  await press('settings.emails.send_test_btn');
  await send('settings.emails.test_recipient', 'office@alpha.test');
  await dialog.waitFor({ state: 'detached' });
  expect(ground.mail.messages).toMatchObject([{ to: 'office@alpha.test' }]);

  await page.getByRole('tab', { name: t('settings.tabs.integrations') }).click();
  await page
    .getByLabel(t('settings.integrations.whatsapp.test.title'), { exact: true })
    .fill('+201001234567');
  await press('settings.integrations.whatsapp.test.send');
  await expect
    .poll(() => ground.whatsApp.messages)
    .toMatchObject([{ to: expect.stringContaining('201001234567') }]);
}

/**
 * Starts on the settings page that `sendTestMessages` leaves open. The branch is created first so
 * that the user's form can offer it. The user is added with an email and password alone, and gets
 * the moderator role and the branch in a second dialog.
 */
async function addPinnedUser(email: string, branch: string) {
  await page.getByRole('tab', { name: t('settings.tabs.branches') }).click();
  await press('branches.new_branch');
  await dialog.getByRole('textbox', { name: t('branches.form.name') }).fill(branch);
  await press('branches.form.save', dialog);
  await told('branches.toast.created');

  await page.getByRole('link', { name: t('nav.users') }).click();
  await press('users.add_btn');
  await dialog.getByLabel(t('users.add_dialog.email_label')).fill(email);
  await send('users.add_dialog.password_label', PASSWORD);
  await press('common.actions', page.getByRole('row', { name: email }));
  await page.getByRole('menuitem', { name: t('users.actions.edit') }).click();
  await dialog.getByLabel(t('users.add_dialog.role_label')).click();
  await page.getByRole('option', { name: t('users.role.moderator') }).click();
  await dialog.getByLabel(t('users.edit_dialog.branch_label')).click();
  await page.getByRole('option', { name: branch }).click();
  await press('users.edit_dialog.submit', dialog);
  await told('users.toast.updated');
}

/**
 * Waits for the saved notice, so that a call made afterwards meets the new permission.
 */
async function forbidModeratorsToAddSemesters() {
  await page.getByRole('link', { name: t('nav.permissions') }).click();
  await press('users.role.moderator');
  await page
    .getByLabel(`${t('permissions.page_labels.semesters')}: ${t('permissions.table.create')}`)
    .uncheck();
  await press('permissions.save_btn');
  await told('permissions.saved');
}

async function switchWording(mode: 'school' | 'academic') {
  await open('/settings');
  const target = t(`settings.vertical.mode.${mode}.name`);
  await main.getByRole('button', { name: t('settings.vertical.switch_to', { target }) }).click();
  await press('common.next', dialog);
  await press('common.next', dialog);
  await press('settings.vertical.switch.confirm', dialog);
  // The wait for `load` begins before the press. Begun afterwards, it could miss the reload and
  // hang until it times out.
  await Promise.all([page.waitForEvent('load'), press('common.done', dialog)]);
}

/**
 * Counts the rows that a switch of wording hasn't archived, in the order students, groups,
 * subjects, teachers. The array turns into a comma-separated select list inside the template
 * string. The cast to int matters because a Postgres count is a bigint, which drivers may return
 * as text, and `toEqual` would then fail against numbers.
 */
const countShown = async () => {
  const counts = ['students', 'groups', 'subjects', 'teachers'].map(
    table => `(select count(*)::int from ${table} where archived_for_vertical_switch_at is null) as ${table}`,
  );
  return Object.values((await query(`select ${counts}`))[0]);
};

test('an owner sets his centre up', async () => {
  await sendTestMessages();

  await addPinnedUser('mona@alpha.test', 'فرع سموحة');
  const mona = await hostOf('mona@alpha.test');
  const hers = await ground.openWindow(mona, { path: '/profile' });
  await hers.getByTitle(t('branches.manager_lock_hint')).getByText('فرع سموحة').waitFor();

  // Called through the API rather than the page, so the refusal below comes from the server and
  // not from a hidden button. The first call succeeds, which shows that the permission change is
  // what stops the second.
  const addSemester = (name: string) =>
    mona.api.semesters.create({ name, startDate: '2026-09-19', endDate: '2027-01-22' });
  await addSemester('الترم الأول');
  await forbidModeratorsToAddSemesters();
  await expect(addSemester('الترم الثاني')).rejects.toMatchObject({ code: 'PERMISSION_DENIED' });

  // Gives the centre one student, group, subject and teacher. The switch to academic archives
  // them, so the counts are all 0, and the switch back brings the same rows into view, so they are
  // all 1.
  await make.enrolment();
  await switchWording('academic');
  await page.getByRole('link', { name: 'الدكاترة' }).waitFor();
  expect(await countShown()).toEqual([0, 0, 0, 0]);
  await switchWording('school');
  await page.getByRole('link', { name: 'المدرسين' }).waitFor();
  expect(await countShown()).toEqual([1, 1, 1, 1]);
});

const [TEACHER, SUBJECT, GRADE, SEMESTER, GROUP] = [
  'هشام رفعت',
  'فيزياء',
  'تانية ثانوي',
  'ترم مارس',
  'التلات',
];
const [SALMA, OMAR] = ['سلمى عادل', 'عمر حسام'];
const WALLET = '01012345678';

// The centre's row goes in before the host that is started with its id.
await ground.database.db.insert(schema.tenants).values(NEW_CENTRE);
const itsHost = await ground.startHost({ env: { TENANT_ID: NEW_CENTRE.id } });
const itsWindow = await ground.openWindow(itsHost, { firstRun: true });
const owner = personAt(itsWindow);

// Twelve steps share one test, hence the limit of eight minutes.
test("a centre's first week, from its first start to the first month's pay", {
  timeout: 480_000,
}, async () => {
  await startUp();
  await beginWithGroup();
  await followGuide();
  await formGroup();
  await enrolStudents();
  await callTheRoll();
  await lookUpAttendanceCode();
  await switchWalletOn();
  await readFamiliesForm();
  await considerCancelling();
  await nameTier();
  await payTeacher();
});

async function startUp() {
  await owner.press('يلا نبدأ'); // Arabic is chosen already
  await owner.sees(NEW_CENTRE.name);
  await owner.fill({ اسمك: 'منى الشاذلي', 'كلمة السر': PASSWORD, 'تأكيد كلمة السر': PASSWORD });
  await itsWindow.keyboard.press('Enter');
  await owner.sees('خلصت 0 من 6');
}

/** The group form links to the pages for missing subjects and the like, and warns of unsaved input. */
async function beginWithGroup() {
  // A locator is resolved anew at each use, so it can be defined before the dialog opens and
  // clicked twice. The first click is answered by staying, which must keep the typed name; the
  // second by leaving without saving. The subject form then asks for grades first, so it is
  // cancelled too.
  const toSubjects = owner.dialog.getByRole('link', { name: 'افتح المواد' });
  await owner.goTo('المجموعات');
  await owner.press('إضافة مجموعة');
  await owner.fill({ 'اسم المجموعة': GROUP });
  await toSubjects.click();
  await owner.press('كمّل كتابة');
  expect(await owner.dialog.getByLabel('اسم المجموعة').inputValue()).toBe(GROUP);
  await toSubjects.click();
  await owner.press('اخرج من غير حفظ');
  await owner.press('إضافة مادة');
  await owner.sees('ضيف الصفوف الأول من البنية الدراسية', owner.dialog);
  await owner.submit('إلغاء');
}

/**
 * `goOn` returns to the dashboard and presses the first button that begins with "ابدأ", which
 * moves to the next task once one is done. The grade is added outside the guide, because the
 * subject form needs one to pick. The last `goOn` opens the page on which `formGroup` begins.
 */
async function followGuide() {
  const goOn = async () => {
    await owner.goTo('لوحة التحكم');
    await owner.button(/^ابدأ/).first().click();
  };
  await goOn();
  await owner.press('إضافة مدرس');
  await owner.fill({
    'الاسم بالكامل': TEACHER,
    التخصص: SUBJECT,
    'البريد الإلكتروني': 'hesham@el-nour.test',
    التليفون: '01001112233',
  });
  // A share of the group's income, 40 per cent, from which `payTeacher` works out its amount.
  await owner.pick('العمولة', 'نسبة من إيراد المجموعة');
  await owner.fill({ النسبة: '40' });
  await owner.submit('حفظ');

  await owner.goTo('البنية الدراسية');
  await owner.press('الصفوف');
  await owner.main.getByRole('textbox').fill(GRADE);
  await owner.press('إضافة');
  // Waits for the grade to be listed before leaving the page.
  await owner.entry(GRADE).waitFor();

  await goOn();
  await owner.press('إضافة مادة');
  await owner.fill({ 'اسم المادة': SUBJECT });
  await owner.pick('الصف', GRADE);
  await owner.dialog.getByRole('checkbox', { name: TEACHER }).click();
  await owner.submit('حفظ');

  await goOn();
  await owner.press('إضافة ترم');
  await owner.fill({
    'اسم الترم': SEMESTER,
    'تاريخ البداية': '2026-02-07',
    'تاريخ النهاية': '2026-06-04',
  });
  await owner.submit('حفظ');
  await goOn();
}

async function formGroup() {
  await owner.press('إضافة مجموعة');
  await owner.fill({ 'اسم المجموعة': GROUP, 'الاشتراك الشهري للطالب (جنيه)': '500' });
  await owner.pick('الترم', SEMESTER);
  await owner.pick('المادة', SUBJECT);
  await owner.pick('المدرس', TEACHER);
  await owner.press('الثلاثاء');
  await owner.fill({ 'الثلاثاء: وقت البداية': '4', 'الثلاثاء: وقت النهاية': '6' }); // in the afternoon
  await owner.submit('إضافة المجموعة');
}

async function enrolStudents() {
  // Expects the student dialog to be open. The short number must raise an alert and leave the
  // dialog open, so only the phone is filled in again for the second try.
  const register = async (student: string) => {
    await owner.press('طالب جديد');
    await owner.fill({ 'الاسم بالكامل': student, 'تليفون ولي الأمر': '01055' });
    await owner.press('تسجيل وإضافة');
    await owner.sees('رقم', owner.dialog.getByRole('alert'));
    await owner.fill({ 'تليفون ولي الأمر': student === SALMA ? '01112345678' : '01212345678' });
    await owner.submit('تسجيل وإضافة');
  };
  await owner.press('ضيف طلابها');
  await register(SALMA);
  await owner.button('خد الغياب').waitFor();
  await owner.press('الطالب اللي بعده');
  // Matches only when the search box itself has the focus, so the next student can be typed
  // straight away.
  await owner.dialog.getByLabel('ابحث عن طالب').and(itsWindow.locator(':focus')).waitFor();
  await owner.dialog.getByRole('listitem').filter({ hasText: SALMA }).getByText('في المجموعة').waitFor();
  await register(OMAR);
  // Both students count towards the group's size. `formGroup` enters no limit, so the 20 is the
  // program's own default.
  await owner.card(GROUP).getByText('2/20').waitFor();
}

async function callTheRoll() {
  await owner.goTo('الحضور');
  await owner.press('بدء جلسة');
  await owner.pick('المجموعة', GROUP);
  await owner.press('ابدأ');
  await owner.press('ابدأ برضه'); // it doesn't meet on Saturdays
  await owner.entry(SALMA).getByRole('button', { name: 'حاضر' }).click();
  // Salma is present and Omar isn't marked: one of two.
  await owner.sees('50% نسبة الحضور');
  await itsWindow.getByText('إغلاق', { exact: true }).click();
  await owner.sees('الجلسة مقفولة.');

  // Leaving and coming back shows that the closed session can be found again. The last check
  // doesn't wait, and would pass on a page still loading, so the group's entry is awaited first.
  await owner.goTo('الجدول');
  await owner.goTo('الحضور');
  await owner.press('مقفولة');
  await owner.entry(GROUP).waitFor();
  expect(await itsWindow.getByText('ماعندكش طلاب لسه').count()).toBe(0);
}

async function lookUpAttendanceCode() {
  // The program makes up the code, so the test has to read it from the database. Omar is in one
  // group, which is why the first row is enough.
  const [{ code }] = await query(
    'select attendance_code as code from subscriptions join students on students.id = student_id where full_name = $1',
    [OMAR],
  );
  await owner.goTo('الحجوزات');
  await owner.press('عرض الحجوزات');
  await owner.choose(owner.row(OMAR), code);
}

/** The e-wallet's number is in the settings, but the booking form has a switch of its own. The settings link to it. */
async function switchWalletOn() {
  await owner.goTo('الإعدادات', 'بوابات الدفع');
  await itsWindow.getByRole('switch', { name: 'المدفوعات' }).click();
  await itsWindow.getByRole('switch', { name: 'محفظة' }).click();
  await owner.fill({ 'رقم المحفظة': WALLET });
  await owner.press(t('settings.save_btn'));
  await itsWindow.getByRole('link', { name: 'شغّلها من النماذج' }).click();
  await itsWindow.getByRole('switch', { name: 'محفظة' }).click();
  // `readFamiliesForm` looks for this same sentence on the booking form.
  await owner.fill({ 'تعليمات الدفع': `حوّل المبلغ على ${WALLET}` });
  await owner.press('حفظ الإعدادات');
  await owner.sees('تم حفظ الإعدادات بنجاح');
}

/**
 * Starts from the link on the page where `switchWalletOn` ends. Teacher, subject and group each
 * have a step of their own, reached with the "التالي" button. It goes back without sending the
 * booking, so the group keeps its two students.
 */
async function readFamiliesForm() {
  await itsWindow.getByRole('link', { name: 'افتح النموذج' }).click();
  await owner.fill({ 'اسم الطالب': 'مريم طارق', 'هاتف ولي الأمر': '01512345678' });
  await owner.pick('النوع', 'أنثى');
  await owner.pick('الصف', GRADE);
  for (const choice of [TEACHER, SUBJECT, GROUP]) {
    await owner.press('التالي');
    await itsWindow.getByRole('button', { name: choice }).click();
  }
  await owner.press('التالي');
  await owner.button(/^محفظة/).click();
  await owner.sees(`حوّل المبلغ على ${WALLET}`);
  await itsWindow.goBack();
}

async function considerCancelling() {
  // WhatsApp is set up first because the cancelling dialog is expected to say whom a message will
  // reach. The lesson is found by its date in the timetable, and the dialog is left with "رجوع",
  // so the lesson stays.
  await owner.goTo('الإعدادات', 'التكاملات');
  await itsWindow.getByLabel(t('settings.integrations.whatsapp.enable')).click();
  await owner.fill({
    [t('settings.integrations.whatsapp.instance_id')]: 'instance7',
    [t('settings.integrations.whatsapp.token')]: 'chat-token',
  });
  await owner.button('حفظ').last().click();
  await owner.sees(t('settings.integrations.whatsapp.toast_saved'));

  await owner.goTo('الجدول');
  await itsWindow.locator(`td[data-date="${NEXT_LESSON}"] .lesson-event`).click();
  await owner.press('إلغاء الحصة');
  await owner.sees('هيوصل بالواتساب لـ', owner.dialog);
  await owner.submit('رجوع');
}

async function nameTier() {
  await owner.goTo('العضويات');
  await owner.press('شريحة جديدة');
  await owner.dialog.getByPlaceholder('Gold').fill('المتفوقين');
  await owner.submit('حفظ');
  await owner.sees('المتفوقين');
}

/** The teacher gets 40% of two fees of 500 pounds. */
async function payTeacher() {
  await owner.goTo('التقارير', 'عمولات المدرسين');
  await owner.press('الشهر ده');
  await owner.press('احتساب');
  // Two fees of 500 make 1,000, and 40% of that is 400. Omar's fee counts in full although he was
  // never marked present.
  await owner.sees('400 جنيه', owner.card(TEACHER));
  // The card and the question have buttons of the same name, so each is looked up within its own
  // container.
  await owner.card(TEACHER).getByRole('button', { name: 'تحديد كـ مدفوع' }).click();
  const question = itsWindow.getByRole('alertdialog'); // the month isn't over yet
  await question.getByRole('button', { name: 'تحديد كـ مدفوع' }).click();
  await expect.poll(owner.figures).toContain('مدفوع 400 جنيه 1 مدرس');
}
