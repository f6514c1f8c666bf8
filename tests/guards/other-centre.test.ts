import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { isRecord } from '../../common/input.ts';
import { BETA } from '../support/centre.ts';
import { byGroup, type Operation, operationsOn, startCentres } from './centres.ts';
import type { Rows } from './rows.ts';
import { variantsOf } from './variants.ts';

const { ours, theirs, operations, attempt } = await startCentres();

const counterparts = new Map<unknown, string>(
  Object.entries(ours).map(([name, value]) => [value, theirs[name as keyof Rows]]),
);
const allTheirs = new Map(operationsOn(theirs).map(({ name, value }) => [name, value]));
const isId = (text: string) => /^[0-9a-f-]{36}$/.test(text);
const theirIds = Object.values(theirs).filter(isId);

function foreign(part: unknown) {
  if (counterparts.has(part)) return { row: counterparts.get(part) };
  return isRecord(part) ? { tenant: { ...part, tenantId: BETA, tenant_id: BETA } } : {};
}

/** The example pays with a code. Bookings without one run other code. */
const unpaidBooking: Operation = {
  name: 'bookingRequests.create',
  args: [],
  value: {
    studentName: 'Hala',
    parentPhone: '01005550002',
    subjectId: ours.subject,
    requestedGroupId: ours.group,
  },
};

test.each(byGroup([...operations, unpaidBooking]))(
  '%s reads, changes and links nothing of another centre',
  async (_, group) => {
    for (const { name, value } of group) {
      await check(name, 'as it is', value);
      if (value !== undefined) await check(name, 'with all their ids', allTheirs.get(name));
      for (const variant of variantsOf(value, foreign))
        await check(name, `with their ${variant.how} in ${variant.path}`, variant.value);
    }
  },
);

/** These ignore ids that they don't find, and succeed. */
const PASSED_OVER = ['bookingCodes.deleteMany', 'attendance.removeCheckin'];

async function check(name: Operation['name'], how: string, value: unknown) {
  const sent = JSON.stringify(value) ?? '';
  const { changes, ...answer } = await attempt({ name, value });
  const told = JSON.stringify(answer);
  const written = changes.map(({ row }) => row).join();
  if (how === 'with all their ids' && /\.(delete|remove)/.test(name) && !PASSED_OVER.includes(name)) {
    expect.soft(answer.failure, `${name} of their row`).toBeDefined();
  }
  const signs = [BETA, ...theirIds, 'beta-', '@beta.test'];

  expect
    .soft(
      signs.filter(sign => told.includes(sign) && !sent.includes(sign)),
      `${name} ${how} tells`,
    )
    .toEqual([]);
  expect
    .soft(
      [`"tenant_id":"${BETA}"`, ...theirIds].filter(sign => written.includes(sign)),
      `${name} ${how} writes`,
    )
    .toEqual([]);

  // A number doesn't show whose rows it counts, so the reply must be the same as for ids that don't exist.
  const named = theirIds.filter(id => sent.includes(id));
  if (answer.failure || changes.length || !named.length) return;
  const nobodys = new Map(named.map(id => [id, randomUUID()]));
  const { reply } = await attempt({ name, value: renamed(value, nobodys) });
  expect.soft(answer.reply, `${name} ${how} counts`).toEqual(reply);
}

/** Replaces ids in a value, including those that are names of fields. */
function renamed(value: unknown, ids: Map<string, string>): unknown {
  if (typeof value === 'string') return ids.get(value) ?? value;
  if (Array.isArray(value)) return value.map(part => renamed(part, ids));
  if (!isRecord(value) || value instanceof Date) return value;
  return Object.fromEntries(
    Object.entries(value).map(([name, part]) => [ids.get(name) ?? name, renamed(part, ids)]),
  );
}
