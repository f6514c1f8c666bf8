import { expect, test } from 'vitest';
import { type TextKey, type TextParams, translate } from '../common/texts.ts';
import { PASSWORD } from '../local/sample/index.ts';
import { startScreens } from './support/centre.ts';

const { ground, page, open, make, query, hostOf, dialog } = await startScreens();

const t = (key: TextKey, params?: TextParams) => translate('ar', key, params);
const main = page.getByRole('main');
const press = (key: TextKey, within = main) =>
  within.getByRole('button', { name: t(key), exact: true }).click();
const told = (key: TextKey) => page.getByText(t(key), { exact: true }).waitFor();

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
  await Promise.all([page.waitForEvent('load'), press('common.done', dialog)]);
}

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

  const addSemester = (name: string) =>
    mona.api.semesters.create({ name, startDate: '2026-09-19', endDate: '2027-01-22' });
  await addSemester('الترم الأول');
  await forbidModeratorsToAddSemesters();
  await expect(addSemester('الترم الثاني')).rejects.toMatchObject({ code: 'PERMISSION_DENIED' });

  await make.enrolment();
  await switchWording('academic');
  await page.getByRole('link', { name: 'الدكاترة' }).waitFor();
  expect(await countShown()).toEqual([0, 0, 0, 0]);
  await switchWording('school');
  await page.getByRole('link', { name: 'المدرسين' }).waitFor();
  expect(await countShown()).toEqual([1, 1, 1, 1]);
});
