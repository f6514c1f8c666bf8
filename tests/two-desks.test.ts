import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { type TextKey, translate } from '../common/texts.ts';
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
  const group = await make.group({ name: 'كيمياء', teacherId, deliveryMode: 'hybrid', scheduleJson });
  await make.enrolment({ groupId: group.id, studentId: (await make.student({ email: 'mona@a.test' })).id });
  const card = page.getByRole('article').filter({ hasText: 'كيمياء' });
  const field = (label: TextKey) => dialog.getByLabel(t(label), { exact: true }).last();
  await open('/groups');
  await card.waitFor();

  const later = { ...scheduleJson, start_time: '18:00', end_time: '19:00' };
  const meeting = { meetingUrl: 'https://zoom.us/j/2', meetingId: '2', meetingPassword: 'new' };
  await api.groups.update(group.id, { scheduleJson: later, ...meeting });
  ground.database.delay(300); // so that he types before the group is loaded
  await choose(card, t('common.edit'));
  await field('groups.form.location_label').fill('معمل');
  await field('groups.form.lead_time_override_label').fill('45');
  await button(t('common.save')).click();
  ground.database.delay(0);
  const changed = { scheduleJson: { ...later, location: 'معمل' }, ...meeting, leadTimeOverrideMinutes: 45 };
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
