/*
 * Drives the settings page in a browser and checks the result through the API, so each test covers
 * the screen as well as what is stored. All tests share one running set of screens and one page;
 * before each, the stored settings are emptied. Several tests write through the API while the page
 * is open, which stands for a colleague saving at the same time. Others pause or cut the database
 * to hold a save open or make it fail.
 */
import { beforeEach, expect, test } from 'vitest';
import { REDACTED } from '../../../common/centre-settings.ts';
import { type TextKey, type TextParams, translate } from '../../../common/texts.ts';
import { ALPHA, startScreens } from '../../../tests/support/centre.ts';

/**
 * Started once for the whole file, so whatever a test changes on the page itself, such as its
 * motion setting, has to be put back.
 */
const { ground, page, open, api, make, query } = await startScreens();

beforeEach(() => query('delete from center_settings'));

/**
 * Expected texts are looked up by key in Arabic, so rewording a text doesn't break the tests.
 */
const t = (key: TextKey, params?: TextParams) => translate('ar', key, params);
/**
 * The exact match keeps a label from also finding longer labels that contain it.
 */
const field = (key: TextKey) => page.getByLabel(t(key), { exact: true });
const button = (key: TextKey) => page.getByRole('button', { name: t(key), exact: true });
/**
 * Works as an assertion, since the wait fails if the text never appears. The same text may be on
 * the page twice, which Playwright would refuse without first().
 */
const told = (key: TextKey, params?: TextParams) =>
  page.getByText(t(key, params), { exact: true }).first().waitFor();
const chooseTab = (key: TextKey) => page.getByRole('tab', { name: t(key) }).click();
const follow = (key: TextKey) => page.getByRole('link', { name: t(key), exact: true }).click();
/**
 * The routes live in the part after the #, so that is what the tests compare.
 */
const address = () => new URL(page.url()).hash;
/**
 * Reads the browser's copy of the settings; with nothing stored it gives an empty object.
 */
const cached = () => page.evaluate(() => JSON.parse(localStorage.getItem('morvelo_settings') ?? '{}'));

test('one save stores the changes of every tab, keeps unknown fields, and caches no secret', async () => {
  // The note contains letters, which the wallet rule refuses. The save below still passes because
  // this field isn't changed.
  const eWalletNumber = '01001234567 (InstaPay)';
  await api.settings.save({ value: { ofAnotherProgram: 1, smtpPassword: 'secret', eWalletNumber } });
  await open('/settings');
  await page.context().grantPermissions(['geolocation']);
  // More decimals than are kept: the latitude is expected back as 30.04442.
  await page.context().setGeolocation({ latitude: 30.04441961, longitude: 31.2357116 });

  // An emptied number is stored as 0, as phoneMinLength shows below.
  await field('settings.general.phone_min').clear();
  // Clearing leaves the focus in the field, so the keyboard types into it.
  await field('settings.general.online_reminder_lead').clear();
  await page.keyboard.type('90');
  await field('settings.general.attendance_geofence').click();
  await button('settings.general.attendance_geofence_use_current').click();
  await told('settings.general.attendance_geofence_captured');
  // The changes made so far belong to the general tab and must survive until the single save on
  // this one.
  await chooseTab('settings.tabs.payment_gates');
  await page.getByRole('switch', { name: t('settings.payment_gates.payments') }).click();
  await told('settings.payment_gates.warning_no_method');
  await button('settings.save_btn').click();
  await told('settings.toast.saved');

  const stored = await api.settings.get();
  expect(stored).toMatchObject({
    ofAnotherProgram: 1,
    smtpPassword: 'secret',
    eWalletNumber,
    currency: 'EGP',
    phoneMinLength: 0,
    onlineReminderLeadTimeMinutes: 90,
    attendanceGeofenceLat: 30.04442,
    paymentsEnabled: true,
  });
  // The browser's copy must equal the stored record in everything but the password, which is
  // replaced by a marker.
  expect(await cached()).toEqual({ ...stored, smtpPassword: REDACTED });
});

test('an unreadable number isn’t saved, and a restored value counts as unchanged', async () => {
  await api.settings.save({ value: { phoneMinLength: 8, phoneMaxLength: 12 } });
  await open('/settings');
  const least = field('settings.general.phone_min');
  const most = field('settings.general.phone_max');
  await expect.poll(() => least.inputValue()).toBe('8');
  // Going to 9 and back to 8 ends at the loaded value, so this field must not be part of the save.
  await least.fill('9');
  await least.fill('8');
  // A lone minus can't be read as a number. The save has to stop, mark the field as invalid and
  // move the focus there.
  await most.fill('-');
  // Stored behind the page's back, which still shows 8. If the page sent its 8, the 7 would be
  // lost.
  await api.settings.save({ value: { phoneMinLength: 7, phoneMaxLength: 12 } });
  await button('settings.save_btn').click();
  await most.and(page.locator('[aria-invalid=true]:focus')).waitFor();
  expect(await api.settings.get()).toMatchObject({ phoneMaxLength: 12 });

  await most.fill('13');
  await button('settings.save_btn').click();
  await told('settings.toast.saved');
  // The 7 comes from the other save and the 13 from the page, so only the changed field was sent.
  expect(await api.settings.get()).toMatchObject({ phoneMinLength: 7, phoneMaxLength: 13 });
  // After saving, the untouched field takes over the stored 7 in place of 8.
  await expect.poll(() => least.inputValue()).toBe('7');
  // Typing 6 and then 7 returns to the new base, so leaving the page has nothing to ask about.
  await least.fill('6');
  await least.fill('7');
  await follow('nav.permissions');
  await expect.poll(address).toBe('#/permissions');
});

test('leaving during a save asks nothing if everything is stored', async () => {
  await open('/settings');
  await field('settings.general.phone_min').fill('6');
  // A trial click only waits until the button can be clicked. This has to happen before the
  // database pauses, so that the real click isn't held up by a page that is still loading.
  await button('settings.save_btn').click({ trial: true });
  // Holds the save open, so that the link is followed while it is still running.
  ground.database.pause();
  await button('settings.save_btn').click();
  await follow('nav.permissions');
  ground.database.resume();
  // The address changes without any answer to a question, and the value has been stored all the
  // same.
  await expect.poll(address).toBe('#/permissions');
  expect(await api.settings.get()).toMatchObject({ phoneMinLength: 6 });
});

test('a card with its own save button keeps its input on another tab, and leaving the page asks', async () => {
  await open('/settings?tab=integrations');
  const account = page.getByLabel(t('settings.integrations.zoom.account_id_label'));
  await account.fill('abc');
  await chooseTab('settings.tabs.general');
  // The field really leaves the page with its tab, so its text has to be kept outside of it.
  await account.waitFor({ state: 'detached' });
  // Saves the main settings only. The card's input stays unsaved, which is why leaving still asks
  // afterwards.
  await button('settings.save_btn').first().click();
  await told('settings.toast.saved');
  await follow('nav.permissions');
  await button('common.leaving.stay').click();
  await chooseTab('settings.tabs.integrations');
  expect(await account.inputValue()).toBe('abc');
});

test('WhatsApp switched off and a new link stay so on other tabs', async () => {
  const stored = () => api.settings.get('whatsapp_integration');
  // The event of another program and the token are there to show that the card's save leaves them
  // alone.
  await api.settings.save({
    key: 'whatsapp_integration',
    value: { enabled: true, instanceId: 'instance7', token: 'secret', events: { ofAnotherProgram: false } },
  });
  await open('/settings?tab=integrations');
  await field('settings.integrations.whatsapp.enable').click();
  expect(await button('settings.save_btn').first().isDisabled()).toBe(true); // the card has its own
  await chooseTab('settings.tabs.general');
  await button('common.edit').click();
  // Editing the link puts the cursor into the slug, so this appends to it. The change stays
  // unsaved while the tabs are switched.
  await page.keyboard.type('-2');
  await chooseTab('settings.tabs.integrations');
  // Waits for the switch to be both off and enabled. Off alone would also match the card before
  // its record is loaded.
  await page
    .getByRole('switch', {
      name: t('settings.integrations.whatsapp.enable'),
      checked: false,
      disabled: false,
    })
    .waitFor();
  await button('common.save').last().click();
  await told('settings.integrations.whatsapp.toast_saved');
  expect(await stored()).toMatchObject({
    enabled: false,
    token: 'secret',
    events: { ofAnotherProgram: false, lesson_cancelled: true },
  });

  await chooseTab('settings.tabs.general');
  await expect.poll(() => field('public_link.slug_label').inputValue()).toMatch(/-2$/);
  // Cancelling must also drop the kept draft: after another change of tab the edit button is back,
  // and not the open editor.
  await button('common.cancel').click();
  await chooseTab('settings.tabs.emails');
  await chooseTab('settings.tabs.general');
  await button('common.edit').waitFor();
});

test('invalid stored values are replaced by defaults', async () => {
  // Stores values of unexpected kinds, such as a number as the currency and the port as text.
  await make.earlier.settingsOfOtherKinds();
  await open('/settings');
  expect(await field('settings.general.phone_min').inputValue()).toBe('10');
  expect(await field('settings.general.phone_max').inputValue()).toBe('15');
  await chooseTab('settings.tabs.payment_gates');
  await field('settings.payment_gates.e_wallet.number_label').waitFor();
  await chooseTab('settings.tabs.emails');
  // A port stored as text is still readable, so it is shown and not replaced by a default.
  await expect.poll(() => field('settings.emails.port').inputValue()).toBe('2525');

  await chooseTab('settings.tabs.general');
  await field('settings.general.phone_min').fill('8');
  await button('settings.save_btn').click();
  await told('settings.toast.saved');
  // Only the edited field is written. The 15 shown for the maximum stays on the screen, and the
  // record keeps its 0 and the other odd values.
  expect(await api.settings.get()).toMatchObject({
    phoneMinLength: 8,
    phoneMaxLength: 0,
    smtpPort: '2525',
    currency: 7,
    smtpSecure: 'tls',
  });
});

test('a booking form that names another wallet than the settings is corrected from there', async () => {
  const wallet = { paymentsEnabled: true, eWalletEnabled: true, eWalletNumber: '+201001234567' };
  const saveForm = (eWalletInstructions: string) =>
    api.formConfig.save({ config: { paymentSettings: { eWalletEnabled: true, eWalletInstructions } } });
  await api.settings.save({ value: wallet });
  // This number differs from the wallet in the settings, so the page must offer the link to the
  // forms.
  await saveForm('حوّل على 0111 234 5678');
  await open('/settings?tab=paymentGates');
  await page.getByRole('link', { name: t('settings.payment_gates.e_wallet.correct_in_forms') }).waitFor();
  // The same number as +201001234567 in its local spelling, with 0 in place of +20, so the hint
  // has to disappear.
  await saveForm('حوّل على 0100 123 4567');
  await page.reload();
  await field('settings.payment_gates.e_wallet.number_label').waitFor();
  await expect.poll(() => page.getByRole('link', { name: /النماذج/ }).count()).toBe(1); // only the sidebar's

  // A changed number with letters is refused, and the stored wallet stays as it was.
  await field('settings.payment_gates.e_wallet.number_label').fill('محمد');
  await button('settings.save_btn').click();
  await told('common.err_phone_invalid');
  expect(await api.settings.get()).toMatchObject(wallet);
});

test('settings can’t be saved before they are loaded, and unsaved ones aren’t cached', async () => {
  await ground.pointAtStandIns();
  await open('/settings?tab=emails');
  await field('settings.emails.host').fill('unsaved.example.com');
  await button('settings.save_btn').click({ trial: true });
  // From here on the save fails. The typed host must not reach the browser's copy, which keeps
  // 127.0.0.1.
  ground.database.cut();
  await button('settings.save_btn').click();
  await page.locator('[data-type=error]').waitFor();
  expect(await cached()).toMatchObject({ smtpHost: '127.0.0.1' });

  await follow('nav.permissions');
  await button('common.leaving.leave').click();
  await follow('nav.settings');
  // The settings can't be loaded again, so the page shows the browser's copy. It may be read but
  // not saved, and the test mail is blocked too.
  await told('settings.not_loaded');
  await chooseTab('settings.tabs.emails');
  expect(await field('settings.emails.host').inputValue()).toBe('127.0.0.1');
  expect(await button('settings.emails.send_test_btn').isDisabled()).toBe(true);
  expect(await button('settings.save_btn').isDisabled()).toBe(true);
  await chooseTab('settings.tabs.integrations');
  await expect.poll(() => button('common.refresh').count()).toBe(2);
  expect(await button('common.save').last().isDisabled()).toBe(true);

  ground.database.resume(); // enables both again
  // The page recovers by itself once the database is back, without a click on refresh.
  await expect.poll(() => button('common.save').last().isEnabled()).toBe(true);
  await chooseTab('settings.tabs.emails');
  await expect.poll(() => button('settings.save_btn').isEnabled()).toBe(true);
});

test('the test mail is sent with what the page shows, saved or not', async () => {
  await ground.pointAtStandIns();
  await open('/settings?tab=integrations');
  // Input waiting on another tab must not get in the way of the test mail.
  await page.getByLabel(t('settings.integrations.zoom.account_id_label')).fill('abc'); // an unsaved card
  await chooseTab('settings.tabs.emails');
  await field('settings.emails.from_email').fill('new@alpha.test');
  await button('settings.emails.send_test_btn').click();
  await field('settings.emails.test_recipient').fill('mona@example.com');
  await page.keyboard.press('Enter');
  await told('settings.emails.test_sent', { to: 'mona@example.com' });
  // The sender is the address typed a moment ago, which was never saved.
  expect(ground.mail.messages).toMatchObject([{ from: expect.stringContaining('new@alpha.test') }]);
  expect(address()).toContain('tab=emails');
});

test('WhatsApp is tried with the credentials that were saved', async () => {
  await open('/settings?tab=integrations');
  await field('settings.integrations.whatsapp.enable').click();
  // The spaces around both credentials are deliberate: the stored values are expected without
  // them.
  await field('settings.integrations.whatsapp.instance_id').fill(' instance7 ');
  await field('settings.integrations.whatsapp.token').fill('secret ');
  await field('settings.integrations.whatsapp.events.lesson_cancelled').click();
  await field('settings.integrations.whatsapp.test.title').fill('+20 100 123 4567');
  await page.keyboard.press('Enter');
  // The credentials are typed but not saved, so the test is refused.
  await told('settings.integrations.whatsapp.test.save_first');

  // A colleague switches off the other event while this card is unsaved. The card still shows it
  // as on, but doesn't send it, so both events end up off.
  const colleagues = { events: { lesson_rescheduled: false } };
  await api.settings.save({ key: 'whatsapp_integration', value: {}, changes: colleagues });
  await button('common.save').last().click();
  await told('settings.integrations.whatsapp.toast_saved');
  expect(await api.settings.get('whatsapp_integration')).toMatchObject({
    enabled: true,
    instanceId: 'instance7',
    token: 'secret',
    events: { lesson_cancelled: false, lesson_rescheduled: false },
  });
  // An unsaved event doesn't stop the test below, since only the two credentials are compared.
  await field('settings.integrations.whatsapp.events.lesson_cancelled').click();
  // Long enough for the form, which only wants some input, but refused by the server.
  await field('settings.integrations.whatsapp.test.title').fill('0100');
  await page.keyboard.press('Enter');
  await told('settings.integrations.whatsapp.err_test_phone_required');
  await field('settings.integrations.whatsapp.test.title').fill('+20 100 123 4567');
  await button('settings.integrations.whatsapp.test.send').press('Enter');
  await told('settings.integrations.whatsapp.toast_test_sent', { to: '201001234567' });

  // With the integration off the test is still sent, and the message adds that nobody else will
  // get anything.
  await api.settings.save({ key: 'whatsapp_integration', value: {}, changes: { enabled: false } });
  await open('/settings?tab=integrations');
  await field('settings.integrations.whatsapp.test.title').fill('+20 100 123 4567');
  await button('settings.integrations.whatsapp.test.send').click();
  await page.getByText('بس محدش تاني هيوصله حاجة').waitFor();
});

test('a refused slug stays in its editor, and the link follows the one that is saved', async () => {
  await open('/settings');
  await button('common.edit').click();
  // Doesn't open the editor itself. The second call works only because the refused slug left it
  // open, and it still finds the old alpha link in the question.
  const choose = async (slug: string) => {
    await field('public_link.slug_label').fill(slug);
    await page.keyboard.press('Enter');
    await page.getByRole('alertdialog').getByText('/#/alpha/booking').waitFor(); // the old link, which stops working
    await button('public_link.change_confirm').click();
  };
  await choose('beta');
  await told('public_link.err_taken');
  // The space and the capitals are removed on the way: the link ends up with el-nour.
  await choose(' El-Nour');
  await expect
    .poll(() => field('public_link.embed_direct_title').inputValue())
    .toMatch(/\/#\/el-nour\/booking$/);
});

test('desktop notifications are switched off for this device', async () => {
  await open('/settings');
  await field('settings.notifications.toggle_label').click();
  await page
    .getByRole('switch', { name: t('settings.notifications.toggle_label'), checked: false })
    .waitFor();
  expect(await api.desktopPush.getPrefs()).toMatchObject({ enabled: false });
});

test('an established centre types the phrase, and is told how long a cooldown still runs', async () => {
  // Five students and an age of 100 days take the centre out of the free window, so the full path
  // with reason, phrase and cooldown applies.
  await Promise.all(Array.from({ length: 5 }, () => make.student()));
  await query(`update tenants set created_at = now() - interval '100 days' where id = $1`, [ALPHA]);
  const target = t('settings.vertical.mode.academic.name');
  await open('/settings');
  await page.getByRole('button', { name: t('settings.vertical.switch_to', { target }) }).click();
  await told('settings.vertical.switch.archive_title', { n: 5 });
  await button('common.next').click();
  await field('settings.vertical.switch.reason_label').fill('السنتر بقى لطلبة الجامعة');
  // With a reason typed, Escape asks before closing; staying keeps the input and the step.
  await page.keyboard.press('Escape');
  await button('common.leaving.stay').click();
  await button('common.next').click();

  const phrase = page.getByRole('dialog').getByRole('textbox');
  await phrase.fill('switch mode');
  expect(await button('settings.vertical.switch.confirm').isDisabled()).toBe(true);
  // Spaces around the right phrase are tolerated.
  await phrase.fill(' تغيير الوضع ');
  // Set only after the dialog was opened, so the page still offers the switch and the refusal
  // comes on confirming. 660 hours are 27.5 days; with a cooldown of 30 days that leaves 2.5, told
  // as 3.
  await query(`update tenants set vertical_changed_at = now() - interval '660 hours' where id = $1`, [ALPHA]);
  await button('settings.vertical.switch.confirm').click();
  await told('settings.vertical.errors.cooldown_active', { days: 3 });
});

test("the tab is kept in the page's own address, and not written into the next page's while it fades out", async () => {
  // Without motion there would be no fading page to test, so it is switched on here and off again
  // at the end.
  await page.emulateMedia({ reducedMotion: 'no-preference' });
  await open('/settings?from=mail&tab=nonsense');
  // An unknown tab is replaced by the general one, while the other parameter stays.
  await expect.poll(address).toBe('#/settings?from=mail&tab=general');
  await chooseTab('settings.tabs.emails');
  await expect.poll(address).toBe('#/settings?from=mail&tab=emails');

  await follow('nav.permissions');
  // Waits until the fading page is gone, since it could write its tab into the address up to then.
  // Hidden elements are included because the page may already be hidden while it fades.
  await page
    .getByRole('tab', { name: t('settings.tabs.emails'), includeHidden: true })
    .waitFor({ state: 'detached' });
  expect(address()).toBe('#/permissions');
  await page.emulateMedia({ reducedMotion: 'reduce' });
});
