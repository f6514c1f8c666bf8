import { expect, test } from 'vitest';
import { type TextKey, translate } from '../../../common/texts.ts';
import { WITHOUT_CONSENT, WRONG_SECRET } from '../../../local/stand-ins/meetings.ts';
import { startScreens } from '../../../tests/support/centre.ts';

const { ground, page, open, api, query } = await startScreens();

const t = (key: TextKey) => translate('ar', key);
const told = (key: TextKey) => page.getByText(t(key), { exact: true }).first().waitFor();

function cardOf(title: TextKey) {
  const card = page.getByRole('region', { name: t(title) });
  return {
    field: (key: TextKey) => card.getByLabel(t(key)),
    press: (key: TextKey) => card.getByRole('button', { name: t(key), exact: true }).click(),
  };
}

test('Zoom is connected at the second try, and disconnected after a question', async () => {
  const { field, press } = cardOf('settings.integrations.zoom.title');
  await open('/settings?tab=integrations');
  await field('settings.integrations.zoom.account_id_label').fill(' centre ');
  await field('settings.integrations.zoom.client_id_label').fill('app');
  await press('settings.integrations.zoom.connect');
  await told('settings.integrations.zoom.errors.missing_credentials');
  await field('settings.integrations.zoom.client_secret_label').fill(WRONG_SECRET);
  await press('settings.integrations.zoom.connect');
  await told('settings.integrations.zoom.errors.zoom_auth_failed');
  ground.zoom.answer({ status: 429 });
  await field('settings.integrations.zoom.client_secret_label').fill('right');
  await press('settings.integrations.zoom.connect');
  await told('errors.provider_busy');
  ground.zoom.answer(null);
  await page.keyboard.press('Enter');
  await told('settings.integrations.zoom.no_events_yet');
  await told('settings.integrations.zoom.no_webhook_secret');
  expect(await api.integrations.list()).toMatchObject([{ accountId: 'centre', status: 'active' }]);

  await press('settings.integrations.zoom.disconnect');
  await page.getByRole('button', { name: t('common.confirm') }).click();
  await told('settings.integrations.zoom.toast.disconnected');
  expect(await field('settings.integrations.zoom.account_id_label').inputValue()).toBe('');
  expect(await api.integrations.list()).toMatchObject([{ status: 'disconnected' }]);
});

test('Teams keeps the ids after a refused subscription, and shows the address that Microsoft is given', async () => {
  const { field, press } = cardOf('settings.integrations.teams.title');
  await open('/settings?tab=integrations');
  await field('settings.integrations.teams.tenant_id_label').fill(WITHOUT_CONSENT);
  await field('settings.integrations.teams.client_id_label').fill('app');
  await field('settings.integrations.teams.client_secret_label').fill('right');
  await press('settings.integrations.teams.connect');
  await told('settings.integrations.teams.errors.subscription_failed');

  await open('/settings?tab=integrations');
  expect(await field('settings.integrations.teams.client_id_label').inputValue()).toBe('app');
  expect(await field('settings.integrations.teams.client_secret_label').inputValue()).toBe('');
  const notificationUrl = await field('settings.integrations.teams.webhook_url_label').inputValue();
  await field('settings.integrations.teams.tenant_id_label').fill('centre');
  await field('settings.integrations.teams.client_secret_label').fill('right');
  await press('settings.integrations.teams.connect');
  await told('settings.integrations.teams.toast.connected');
  expect([...ground.microsoft.subscriptions.values()]).toMatchObject([{ notificationUrl }]);

  await query("update meeting_integrations set subscription_expires_at = now() - interval '20 days'");
  await open('/settings?tab=integrations');
  await page.getByText('اشتراك Microsoft Graph انتهى في').waitFor();
});
