import { afterEach, expect, test } from 'vitest';
import { ALPHA, BETA, startCentre } from '../../tests/support/centre.ts';

const { ground, host, api, hostOf } = await startCentre();
afterEach(() => ground.control.answer('tickets-list', null));

test("a ticket is the signed-in user's, whoever the screens say it is from", async () => {
  const forged = {
    tenantId: BETA,
    submitterEmail: 'owner@beta.test',
    submitterName: 'Else',
    machineFingerprint: 'x',
  };
  const { ticketId = '' } = await host.call('support.create', {
    ...forged,
    subject: 'Help',
    body: 'Please',
    locale: 'fr',
  });
  await host.call('support.reply', { ...forged, ticketId, body: 'More', locale: 'ar' });

  const identity = {
    tenantId: ALPHA,
    submitterEmail: 'owner@alpha.test',
    machineFingerprint: expect.stringMatching(/.{36}/),
  };
  expect(
    ground.control.requests.filter(({ name }) => name.startsWith('tickets-')).map(({ body }) => body),
  ).toEqual([
    {
      ...identity,
      submitterName: expect.not.stringMatching('Else'),
      subject: 'Help',
      body: 'Please',
      locale: 'en',
    },
    { ...identity, ticketId, body: 'More', locale: 'ar' },
  ]);
  await expect((await hostOf('admin@alpha.test')).api.support.get(ticketId)).rejects.toMatchObject({
    code: 'TICKET_NOT_FOUND',
  });

  expect(await api.support.getUnreadCount()).toEqual({ unread: 1 });
  await api.support.get(ticketId);
  expect(await api.support.getUnreadCount()).toEqual({ unread: 0 });
});

test.each([
  [
    { status: 502, body: 'Bad gateway' },
    { code: 'TICKET_REQUEST_FAILED', message: 'Request failed (502)' },
  ],
  [
    { status: 429, body: { error: { code: 'SLOW_DOWN', message: 'Later' } } },
    { code: 'SLOW_DOWN', message: 'Later' },
  ],
  [{ status: 200, body: '' }, {}],
  [{ body: { tickets: 'none' } }, { tickets: 'none' }],
])('when the service answers %j, the list tells and the badge stays quiet', async (reply, outcome) => {
  ground.control.answer('tickets-list', reply);
  expect(await api.support.list().catch(({ code, message }) => ({ code, message }))).toEqual(outcome);
  expect(await api.support.getUnreadCount()).toEqual({ unread: 0 });
});
