import { expect, test } from 'vitest';
import type { OperationName } from '../../host/bridge.ts';
import { byGroup, type Operation, type Outcome, startCentres } from './centres.ts';
import { workIn } from './journal.ts';

const { ground, api, operations, journal, send, attempt } = await startCentres();

/**
 * These also change something at another service, outside the transaction. The next try completes them, except a user's
 * account: its address is taken.
 */
const AT_TWO_PLACES: OperationName[] = [
  'integrations.teamsConnect',
  'teachers.backfillDashboardAccess',
  'teachers.sendDashboardInvite',
  'users.create',
];

/** Sessions, passwords and tickets are written by the control service. */
const ourOwn = operations.filter(({ name }) => !/^(auth\.(sign|changePassword)|support\.)/.test(name));

test.each(byGroup(ourOwn))(
  '%s is whole or not there wherever it is cut, and the next try works',
  async (_, group) => {
    for (const { name, value } of group) {
      const whole = workIn((await attempt({ name, value })).changes);
      let wasCut = whole.length > 0;
      for (let statements = 0; wasCut; statements++) {
        const label = `${name}, cut after ${statements} statements`;
        await journal.cutAfter(statements);
        const answer = await send(name, value);
        wasCut = await journal.mend();
        if (statements === 0) expect.soft(hasFailed(answer), label).toBe(true);
        if (hasFailed(answer)) {
          if (!AT_TWO_PLACES.includes(name)) expect.soft(workIn(await journal.read()), label).toEqual([]);
          if (name !== 'users.create')
            expect.soft(hasFailed(await send(name, value)), `${label}, tried again`).toBe(false);
        }
        expect.soft(workIn(await journal.undo()), label).toEqual(whole);
      }
    }
  },
);

const example = (wanted: OperationName) => operations.find(({ name }) => name === wanted) as Operation;
const COMMIT = /commit\0/;

test.each([
  ['inventory.sell', COMMIT],
  ['inventory.adjustStock', COMMIT],
  ['memberships.assignTier', COMMIT],
  ['subscriptions.create', COMMIT],
  ['bookingRequests.create', COMMIT],
  ['bulkImport.teachers', COMMIT],
  ['lessons.reschedule', COMMIT],
  ['groups.sendMeetingLinkNow', COMMIT],
  ['groups.create', /from "groups" left join/],
] as const)('%s is told as done when only the answer to %s is lost', async (name, at) => {
  const whole = workIn((await attempt(example(name))).changes);
  const { wasSprung } = ground.database.breakAt({ at, loses: 'answer' });
  const { changes, ...answer } = await attempt(example(name));
  expect([wasSprung(), hasFailed(answer), workIn(changes)]).toEqual([true, false, whole]);
});

test('a commit that never arrives is a failure, and its locks don’t hold up the next try', async () => {
  ground.database.breakAt({ at: COMMIT, loses: 'message' });
  const { failure, changes } = await attempt(example('inventory.sell'));
  expect([failure?.message, failure?.code, changes]).toEqual([expect.any(String), 'CONNECTION_LOST', []]);
  expect((await attempt(example('inventory.sell'))).failure).toBeUndefined();
});

test('a save cut in the middle holds up a colleague’s for 15 seconds at most', async () => {
  const { wasSprung } = ground.database.breakAt({ at: /insert into "subscriptions"/, loses: 'message' });
  expect((await attempt(example('subscriptions.create'))).failure?.code).toBe('CONNECTION_LOST');
  const start = performance.now();
  expect((await attempt(example('subscriptions.create'))).failure).toBeUndefined();
  expect([wasSprung(), performance.now() - start < 15_000]).toEqual([true, true]);
});

test.each([
  ['inventory.sell', COMMIT],
  ['semesters.create', /insert into "semesters"/],
] as const)('%s says that it may be stored when nobody can be asked', async (name, at) => {
  ground.database.breakAt({ at, loses: 'answer', forGood: true });
  expect((await attempt(example(name))).failure?.code).toBe('OUTCOME_UNKNOWN');
});

test('an account that was cut off is in the list of users, disabled, and can be enabled there', async () => {
  const { name, value } = example('users.create');
  await journal.cutAfter(0);
  expect(hasFailed(await send(name, value))).toBe(true);
  await journal.mend();
  expect((await send(name, value)).failure?.code).toBe('USER_EXISTS');
  const { email } = value as { email: string };
  const account = (await api.users.list()).find(user => user.email === email);
  expect(account).toMatchObject({ isActive: false });
  expect(await api.users.setActive(account?.id ?? '', true)).toMatchObject({ isActive: true });
  await journal.undo();
});

test('a Teams connection that was cut off doesn’t look connected', async () => {
  const { name, value } = example('integrations.teamsConnect');
  ground.database.breakAt({
    at: /update "meeting_integrations" set "access_token_enc"/,
    loses: 'message',
    forGood: true,
  });
  expect(hasFailed(await send(name, value))).toBe(true);
  ground.database.resume();
  expect(await api.integrations.list()).toContainEqual(
    expect.objectContaining({ provider: 'teams', status: 'error' }),
  );
  await journal.undo();
});

/** Imports and invitations report failures in their reply. */
const hasFailed = ({ failure, reply }: Omit<Outcome, 'changes'>) =>
  Boolean(failure) || /"successCount":0|"status":"failed"/.test(JSON.stringify(reply));
