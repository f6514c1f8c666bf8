import { expect, test } from 'vitest';
import type { OperationName } from '../../host/bridge.ts';
import { byGroup, type Outcome, startCentres } from './centres.ts';
import { workIn } from './journal.ts';

const { operations, journal, send, attempt } = await startCentres();

/** One of their steps is taken at another service, where no transaction reaches: the next try does the rest. */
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
          expect.soft(hasFailed(await send(name, value)), `${label}, tried again`).toBe(false);
        }
        expect.soft(workIn(await journal.undo()), label).toEqual(whole);
      }
    }
  },
);

/** Imports and invitations tell their failures in their reply. */
const hasFailed = ({ failure, reply }: Omit<Outcome, 'changes'>) =>
  Boolean(failure) || /"successCount":0|"status":"failed"/.test(JSON.stringify(reply));
