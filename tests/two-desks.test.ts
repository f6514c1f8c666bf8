import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { type TextKey, translate } from '../common/texts.ts';
import { schema } from '../db/client.ts';
import { startScreens } from './support/centre.ts';
import { controlsOf } from './support/controls.ts';

const { ground, host, page, open, api, make, hostOf, dialog, button, choose } = await startScreens();
const otherHost = await hostOf('owner@alpha.test');
const desks = [
  { page, address: host.pageUrl },
  { page: await ground.openWindow(otherHost), address: otherHost.pageUrl },
];

const t = (key: TextKey) => translate('ar', key);

type Change = [label: TextKey, text: string, stored: object];

interface Case {
  path: string;
  /** Opens the form, if it isn't part of the page. */
  edit?: (page: Page) => Promise<void>;
  /** One for each desk. */
  changes: Change[];
  save?: (page: Page) => Promise<void>;
  stored: () => Promise<unknown>;
}

const editRow = (name: string) => async (at: Page) => {
  await controlsOf(at)
    .row(name)
    .getByRole('button', { name: t('common.actions') })
    .click();
  await at.getByRole('menuitem', { name: t('common.edit'), exact: true }).click();
};

const CASES: Record<string, () => Promise<Case>> = {
  async student() {
    const { id } = await make.student({ fullName: 'مريم طارق' });
    return {
      path: '/students',
      edit: editRow('مريم طارق'),
      changes: [
        ['students.form.parent_email', 'tarek@example.test', { email: 'tarek@example.test' }],
        ['students.form.full_name', 'مريم طارق علي', { fullName: 'مريم طارق علي' }],
      ],
      stored: () => api.students.get(id),
    };
  },
  async group() {
    const { id } = await make.group({ name: 'فيزياء', capacity: 20 });
    return {
      path: `/groups?edit=${id}`,
      changes: [
        ['groups.form.capacity_label', '12', { capacity: 12 }],
        ['groups.form.name_label', 'فيزياء السبت', { name: 'فيزياء السبت' }],
      ],
      stored: () => api.groups.get(id),
    };
  },
  async product() {
    const { id } = await api.inventory.createProduct({ name: 'ملزمة', price: 50 });
    return {
      path: '/inventory',
      edit: editRow('ملزمة'),
      changes: [
        ['inventory.form.price', '65', { price: '65.00' }],
        ['inventory.form.sku', 'PHY-1', { sku: 'PHY-1' }],
      ],
      stored: () => api.inventory.getProduct(id),
    };
  },
  async question() {
    const bank = await api.questionBanks.create({ name: 'الكهربية' });
    await api.bankQuestions.create(bank.id, { questionType: 'essay', questionTextAr: 'ما هو الأوم؟' });
    return {
      path: `/question-banks/${bank.id}`,
      changes: [
        ['exams.questions.marks', '5', { marks: 5 }],
        ['question_banks.q.tags', 'مهم', { tags: ['مهم'] }],
      ],
      stored: async () => (await api.bankQuestions.list(bank.id))[0],
    };
  },
  settings: async () => ({
    path: '/settings',
    changes: [
      ['settings.general.phone_min', '8', { phoneMinLength: 8 }],
      ['settings.general.phone_max', '13', { phoneMaxLength: 13 }],
    ],
    save: at => controlsOf(at).button(t('settings.save_btn')).click(),
    stored: () => api.settings.get(),
  }),
};

test.each(Object.entries(CASES))(
  'two desks open the same %s, and what both change stands',
  async (_, prepare) => {
    const { path, edit, changes, save, stored } = await prepare();
    const opened = desks.map(async ({ page, address }, desk) => {
      const [label, text, change] = changes[desk] as Change;
      await page.goto('about:blank');
      await page.goto(`${address}#${path}`);
      await edit?.(page);
      const field = page.getByLabel(t(label), { exact: true }).and(page.locator('input'));
      await field.waitFor();
      return { page, field, text, change };
    });

    const expected = {};
    for (const { page, field, text, change } of await Promise.all(opened)) {
      await field.fill(text);
      await (save ? save(page) : field.press('Enter'));
      Object.assign(expected, change);
      await expect.poll(stored).toMatchObject(expected);
    }
  },
);

interface OldList {
  path: string;
  name: string;
  /** What a colleague changes while the list is open. */
  change: () => Promise<unknown>;
  /** The field in which the clerk sees it. */
  shown: [label: TextKey, value: string];
  typed: [label: TextKey, value: string];
  stored: () => Promise<unknown>;
  result: object;
}

const PAID = { commissionType: 'fixed_per_lesson', commission: '200' } as const;
async function teacherOn(pathOf: (id: string) => string): Promise<OldList> {
  const { id, name } = await make.teacher({ commissionType: 'percent', commission: '30' });
  return {
    path: pathOf(id),
    name,
    change: () => api.teachers.update(id, PAID),
    shown: ['teachers.form.commission_fixed', '200'],
    typed: ['teachers.form.commission_fixed', '250'],
    stored: () => api.teachers.get(id),
    result: { ...PAID, commission: '250' },
  };
}

const OLD_LISTS: Record<string, () => Promise<OldList>> = {
  async student() {
    const { id, fullName } = await make.student({ notes: 'بييجي بدري' });
    return {
      path: '/students',
      name: fullName,
      change: () => api.students.update(id, { notes: 'حساسية فول سوداني' }),
      shown: ['students.form.notes', 'حساسية فول سوداني'],
      typed: ['students.form.notes', 'حساسية فول سوداني، دفع مارس'],
      stored: () => api.students.get(id),
      result: { notes: 'حساسية فول سوداني، دفع مارس' },
    };
  },
  teacher: () => teacherOn(() => '/teachers'),
  "teacher's profile": () => teacherOn(id => `/teachers/${id}`),
  async tier() {
    const terms = { entryMode: 'paid', priceEgp: 600, durationDays: 90 } as const;
    const { id, name } = await api.memberships.createTier({ name: 'Gold', rank: 1, ...terms });
    return {
      path: '/memberships',
      name,
      change: () => api.memberships.updateTier({ id, priceEgp: 700 }),
      shown: ['memberships.form.price_egp', '700'],
      typed: ['memberships.form.duration_days', '120'],
      stored: () => api.memberships.getTier(id),
      result: { priceEgp: 700, durationDays: 120 },
    };
  },
  async semester() {
    const { id, name } = await make.semester({ startDate: '2026-09-19', endDate: '2027-01-20' });
    return {
      path: '/semesters',
      name,
      change: () => api.semesters.update(id, { startDate: '2026-09-26' }),
      shown: ['semesters.form.start_date_label', '2026-09-26'],
      typed: ['semesters.form.end_date_label', '2027-01-27'],
      stored: () => api.semesters.get(id),
      result: { startDate: '2026-09-26', endDate: '2027-01-27' },
    };
  },
  async subject() {
    const { id, name } = await make.subject();
    return {
      path: '/subjects',
      name,
      change: async () => api.subjects.update(id, {}, [(await make.teacher({ name: 'مدرس جديد' })).id]),
      shown: ['subjects.form.assign_teachers', 'مدرس جديد'],
      typed: ['subjects.form.name_label', 'جبر'],
      stored: () => api.subjects.get(id),
      result: { name: 'جبر', assignedTeachers: [{ name: 'مدرس جديد' }] },
    };
  },
  async product() {
    const { id } = await api.inventory.createProduct({ name: 'Notes', nameAr: 'مذكرة' });
    return {
      path: '/inventory',
      name: 'مذكرة',
      change: () => api.inventory.updateProduct(id, { nameAr: 'مذكرة الفيزياء' }),
      shown: ['inventory.form.name_ar', 'مذكرة الفيزياء'],
      typed: ['inventory.form.name', 'Physics notes'],
      stored: () => api.inventory.getProduct(id),
      result: { name: 'Physics notes', nameAr: 'مذكرة الفيزياء' },
    };
  },
};

const SAVE = new RegExp(`^(${t('common.save')}|${t('common.update')})$`);

test.each(Object.entries(OLD_LISTS))(
  'the form of a %s on an old page shows what a colleague has stored since, and keeps it',
  async (_, prepare) => {
    const { path, name, change, shown, typed, stored, result } = await prepare();
    const field = (label: TextKey) =>
      dialog.getByLabel(t(label), { exact: true }).and(page.locator('input, textarea, fieldset'));
    await open(path);
    await page.getByText(name).first().waitFor();
    await change();
    const record = page.getByRole('main').locator('article, tr, li').filter({ hasText: name });
    if (await record.count()) await record.getByRole('button', { name: t('common.actions') }).click();
    await page.getByText(t('common.edit'), { exact: true }).click();
    const text = () => field(shown[0]).evaluate(it => ('value' in it ? it.value : it.textContent));
    await expect.poll(text).toContain(shown[1]);
    await field(typed[0]).fill(typed[1]);
    await dialog.getByRole('button', { name: SAVE }).click();
    await expect.poll(stored).toMatchObject(result);
  },
);

test('a search finds a request that came in while none was pending', async () => {
  const main = page.getByRole('main');
  await open('/booking-requests');
  await main.getByText(t('booking_requests.empty')).waitFor();
  await make.row(schema.bookingRequests, { studentName: 'سلمى رضا', parentPhone: '01225550870' });
  await main.getByRole('searchbox').fill('سلمى');
  await main.getByText('سلمى رضا').waitFor();
});

test.each<[path: string, add: (name: string) => Promise<unknown>]>([
  ['/students', fullName => make.student({ fullName })],
  ['/groups', name => make.group({ name })],
  [
    '/booking-requests',
    studentName => make.row(schema.bookingRequests, { studentName, parentPhone: '01225550871' }),
  ],
])('a search on %s finds what a colleague has added since the page was opened', async (path, add) => {
  const main = page.getByRole('main');
  await add('كريم سامي');
  await open(path);
  await main.getByText('كريم سامي').waitFor();
  await add('هنا مصطفى');
  await main.getByRole('searchbox').fill('هنا');
  await main.getByText('هنا مصطفى').waitFor();
});

test('a select finds what a colleague has added since the page was opened', async () => {
  await open('/attendance');
  await page.getByText(t('attendance.sessions.none_open')).waitFor();
  await make.group({ name: 'لغة ألمانية' });
  await button(t('attendance.start_session_btn')).click();
  await dialog.getByRole('combobox').first().click();
  await page.keyboard.type('ألمانية');
  await page.getByRole('option', { name: 'لغة ألمانية' }).waitFor();
});

test('what a colleague has deleted is told as gone, and leaves the page', async () => {
  const semester = await make.semester({ name: 'الترم الأول' });
  const bank = await api.questionBanks.create({ name: 'الضوء' });
  const question = await api.bankQuestions.create(bank.id, {
    questionType: 'essay',
    questionTextAr: 'ما الضوء؟',
  });
  const toldGone = () => page.getByRole('listitem').getByText(t('errors.gone')).waitFor();

  await open('/semesters');
  const card = page.getByRole('article').filter({ hasText: semester.name });
  await choose(card, t('common.edit'));
  await api.semesters.delete(semester.id);
  await button(t('common.save')).click();
  await toldGone();
  await card.waitFor({ state: 'detached' });

  await open(`/question-banks/${bank.id}`);
  const marks = page.getByLabel(t('exams.questions.marks'));
  await marks.waitFor();
  await api.bankQuestions.delete(question.id);
  await marks.fill('3');
  await toldGone();
  await marks.waitFor({ state: 'detached' });
});

test('on a groups page that is open since the morning, nothing is done by the hours and links of the morning', async () => {
  await ground.pointAtStandIns();
  const teacherId = (await make.teacher()).id;
  const scheduleJson = { days: ['Tuesday' as const], start_time: '16:00', end_time: '17:00', location: null };
  const hybridDaySettings = { tuesday: { mode: 'online' as const, meeting_url: null, location: null } };
  const group = await make.group({
    name: 'كيمياء',
    teacherId,
    deliveryMode: 'hybrid',
    scheduleJson,
    hybridDaySettings,
  });
  await make.enrolment({ groupId: group.id, studentId: (await make.student({ email: 'mona@a.test' })).id });
  const card = page.getByRole('article').filter({ hasText: 'كيمياء' });
  const field = (label: TextKey) => dialog.getByLabel(t(label), { exact: true }).last();
  await open('/groups');
  await card.waitFor();

  const later = { ...scheduleJson, start_time: '18:00', end_time: '19:00' };
  const meeting = { meetingUrl: 'https://zoom.us/j/2', meetingId: '2', meetingPassword: 'new' };
  await api.groups.update(group.id, { scheduleJson: later, ...meeting });
  ground.database.pause(); // so that he saves before the group is loaded
  await choose(card, t('common.edit'));
  await field('groups.form.location_label').fill('معمل');
  await page.keyboard.press('Enter');
  await dialog.locator('[aria-busy=true]').waitFor();
  ground.database.resume();
  const changed = { scheduleJson: { ...later, location: 'معمل' }, ...meeting };
  await expect.poll(() => api.groups.get(group.id)).toMatchObject(changed);

  await api.groups.update(group.id, { meetingUrl: 'https://zoom.us/j/3' });
  await choose(card, t('groups.card.send_link_now'));
  await button(t('common.send')).click();
  await expect.poll(() => ground.mail.messages.at(-1)?.text).toContain('https://zoom.us/j/3');

  await make.group({ name: 'أحياء', teacherId, scheduleJson: { ...later, days: ['Friday'] } });
  await choose(card, t('common.edit'));
  await dialog.getByRole('button', { name: t('common.days_short.friday') }).click();
  await button(t('common.save')).click();
  await page.getByText(t('groups.conflicts.schedule_detected')).waitFor();
});
