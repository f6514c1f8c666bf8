import { expect, test } from 'vitest';
import { WITHOUT_CONSENT, WRONG_SECRET } from '../../local/stand-ins/meetings.ts';
import { ALPHA, startCentre } from '../../tests/support/centre.ts';
import type { GroupInput } from './groups.ts';

const { ground, api, query, hostOf } = await startCentre();

const APP = { clientId: 'app', clientSecret: 'top-secret' };
const connectZoom = (accountId: string) => api.integrations.zoomConnect({ accountId, ...APP });
const connectTeams = (azureTenantId: string) => api.integrations.teamsConnect({ azureTenantId, ...APP });
const stored = async (provider: string) =>
  (await query('select * from meeting_integrations where provider = $1', [provider]))[0];
const createZoomGroup = (values: Partial<GroupInput> = {}) =>
  api.groups.create({ name: 'Physics', deliveryMode: 'online', meetingProvider: 'zoom', ...values });

test('credentials are proved first, stored encrypted and never answered', async () => {
  const connected = await api.integrations.zoomConnect({
    accountId: ' first ',
    ...APP,
    webhookSecret: 'hook-secret',
  });
  expect(connected).toMatchObject({ accountId: 'first', status: 'active', hasWebhookSecret: true });
  expect(JSON.stringify(await api.integrations.list())).not.toMatch(/-secret|v1\./);
  const row = await stored('zoom');
  expect(JSON.stringify(row)).not.toContain('-secret');

  const refusal = await api.integrations
    .zoomConnect({ accountId: 'second', clientId: 'app', clientSecret: WRONG_SECRET })
    .catch(error => error);
  expect(refusal.code).toBe('ZOOM_AUTH_FAILED');
  expect(refusal.message).not.toContain(WRONG_SECRET);
  await expect(connectZoom(' ')).rejects.toMatchObject({ code: 'MISSING_CREDENTIALS' });
  expect(await stored('zoom')).toEqual(row);

  const beta = (await hostOf('owner@beta.test')).api.integrations;
  await beta.zoomDisconnect();
  expect(await beta.list()).toEqual([]);
  expect(await stored('zoom')).toEqual(row);
  expect(await connectZoom('first')).toMatchObject({ id: connected.id, hasWebhookSecret: false });
});

test('a new Zoom group without a link gets a meeting, and no other group does', async () => {
  await connectZoom('first');
  const group = await createZoomGroup({
    name: 'x'.repeat(250),
    deliveryMode: 'hybrid',
    meetingPassword: 'abc123',
  });
  expect(group).toMatchObject({
    meetingUrl: `https://zoom.example/j/${group.meetingId}`,
    meetingPassword: 'abc123',
  });
  expect(ground.zoom.meetings.at(-1)).toMatchObject({
    topic: 'x'.repeat(200),
    type: 8,
    settings: { waiting_room: true },
  });
  expect(
    await query('select old_url, new_url from meeting_url_history where group_id = $1', [group.id]),
  ).toEqual([{ old_url: null, new_url: group.meetingUrl }]);

  const count = ground.zoom.meetings.length;
  await createZoomGroup({ deliveryMode: 'offline' });
  await createZoomGroup({ meetingProvider: 'teams' });
  await createZoomGroup({ meetingId: '123' });
  await createZoomGroup({ meetingUrl: 'https://zoom.example/j/1' });
  await api.integrations.zoomDisconnect();
  await createZoomGroup();
  expect(ground.zoom.meetings).toHaveLength(count);
  expect(await stored('zoom')).toMatchObject({
    status: 'disconnected',
    client_secret_enc: null,
    access_token_enc: null,
  });
});

test('a token is used until shortly before it expires, and never for another account', async () => {
  const tokenUsed = () => createZoomGroup().then(() => ground.zoom.meetings.at(-1)?.token);
  await connectZoom('first');
  const first = await tokenUsed();
  expect(await tokenUsed()).toBe(first);
  await query("update meeting_integrations set access_token_expires_at = now() + interval '30 seconds'");
  expect(await tokenUsed()).not.toBe(first);

  await connectZoom('second');
  await createZoomGroup();
  expect(ground.zoom.meetings.at(-1)?.account).toBe('second');
});

test('when Zoom refuses, the group stays, and both it and the connection say why', async () => {
  await connectZoom(WITHOUT_CONSENT);
  expect(await createZoomGroup()).toMatchObject({
    name: 'Physics',
    meetingUrl: null,
    withoutMeeting: 'zoom_refused',
  });
  expect(await stored('zoom')).toMatchObject({
    status: 'active',
    last_error: expect.stringMatching(
      /^ZOOM_CREATE_FAILED: Zoom create-meeting failed \(403\): .*permission/,
    ),
  });
});

test('a group learns why it has no meeting, and a right that is granted meanwhile helps the next one', async () => {
  const CREATE = 'POST /v2/users/me/meetings';
  await connectZoom('first');
  for (const [status, reason] of [
    [401, 'zoom_login_refused'],
    [400, 'zoom_refused'],
    [429, 'provider_busy'],
  ] as const) {
    ground.zoom.answer(call => (call === CREATE ? { status } : undefined));
    expect(await createZoomGroup()).toMatchObject({ meetingUrl: null, withoutMeeting: reason });
    expect(await stored('zoom')).toMatchObject({ access_token_enc: null });
  }
  ground.zoom.answer(null);
  expect(await createZoomGroup()).not.toHaveProperty('withoutMeeting');
  expect(await stored('zoom')).toMatchObject({ last_error: null });

  ground.zoom.answer({ status: 503 });
  await expect(connectZoom('first')).rejects.toMatchObject({
    code: 'ZOOM_AUTH_FAILED',
    reason: 'provider_busy',
  });
});

test('of two Teams connections made at once, the one that is stored is heard', async () => {
  const { api: colleague } = await hostOf('owner@alpha.test');
  let second: Promise<unknown> | undefined;
  ground.microsoft.answer(async call => {
    if (call !== 'POST /v1.0/subscriptions' || second) return undefined;
    second = colleague.integrations.teamsConnect({ azureTenantId: 'second', ...APP });
    await second;
    return undefined;
  });
  await expect(connectTeams('first')).rejects.toMatchObject({ reason: 'changed_meanwhile' });
  await second;
  const [[id, subscription], ...others] = [...ground.microsoft.subscriptions] as [[string, object]];
  expect([others, subscription]).toEqual([[], expect.objectContaining({ account: 'second' })]);
  expect(await stored('teams')).toMatchObject({
    account_id: 'second',
    status: 'active',
    subscription_id: id,
  });

  // A late refusal doesn't change the connection that a colleague has made meanwhile.
  second = undefined;
  ground.microsoft.answer(async call => {
    if (call !== 'POST /v1.0/subscriptions' || second) return undefined;
    second = colleague.integrations.teamsConnect({ azureTenantId: 'third', ...APP });
    await second;
    return { status: 403 };
  });
  await expect(connectTeams('first')).rejects.toMatchObject({ code: 'TEAMS_SUBSCRIPTION_FAILED' });
  expect(await stored('teams')).toMatchObject({ account_id: 'third', status: 'active', last_error: null });
});

test('Teams has one subscription, of the account that is connected now', async () => {
  const subscriptions = () => [...ground.microsoft.subscriptions.values()];
  await connectTeams('first');
  const [first] = subscriptions();
  const connected = await connectTeams('second');
  expect(subscriptions()).toMatchObject([
    {
      account: 'second',
      notificationUrl: `${ground.control.url}/api/public/teams-webhook?tenant=${ALPHA}`,
      expirationDateTime: connected.subscriptionExpiresAt,
    },
  ]);
  expect(subscriptions()[0]?.clientState).not.toBe(first?.clientState);

  // Without the key the subscription can't be deleted, so it must stay stored.
  ground.control.answer('integration-key', { status: 503 });
  const keyless = await hostOf('owner@alpha.test');
  await expect(keyless.api.integrations.teamsDisconnect()).rejects.toMatchObject({
    code: 'INTEGRATION_KEY_UNAVAILABLE',
  });
  ground.control.answer('integration-key', null);

  await api.integrations.teamsDisconnect();
  expect(subscriptions()).toEqual([]);
  expect(await stored('teams')).toMatchObject({
    status: 'disconnected',
    subscription_id: null,
    webhook_secret_enc: null,
  });
});

test('a refused subscription fails the call and marks the connection', async () => {
  await expect(connectTeams(WITHOUT_CONSENT)).rejects.toMatchObject({ code: 'TEAMS_SUBSCRIPTION_FAILED' });
  expect((await api.integrations.list()).find(({ provider }) => provider === 'teams')).toMatchObject({
    status: 'error',
    hasClientSecret: true,
    lastError: expect.stringMatching(/^TEAMS_SUBSCRIPTION_FAILED: /),
  });
});
