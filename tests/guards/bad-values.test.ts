import { inspect } from 'node:util';
import { expect, test } from 'vitest';
import { byGroup, startCentres } from './centres.ts';
import { workIn } from './journal.ts';
import { variantsOf } from './variants.ts';

const { operations, attempt } = await startCentres();

/** Long enough for a pattern that backtracks to be felt. */
const HUGE_TEXT = `a@${'1.'.repeat(100_000)}@`;
/** More than one statement can carry. */
const HUGE_COUNT = 70_000;

/** Absent, of another type, huge. */
function nonsense(part: unknown): unknown[] {
  if (part === undefined) return [];
  if (typeof part === 'string') return [undefined, { length: 9 }, HUGE_TEXT];
  if (typeof part === 'number') return [undefined, 'many', 1e300];
  if (Array.isArray(part) && typeof part[0] === 'string')
    return [undefined, 7, Array(HUGE_COUNT).fill(part[0])];
  return [null, 'text'];
}

test.each(byGroup(operations.filter(({ value }) => value !== undefined)))(
  '%s answers every value, and changes nothing when it refuses one',
  async (_, group) => {
    for (const { name, value: valid } of group) {
      for (const { path, substitute, value } of variantsOf(valid, nonsense)) {
        const { failure, reply, changes } = await attempt({ name, value });
        const shown = inspect(substitute, { maxStringLength: 9, maxArrayLength: 1 });
        const label = `${name} with ${path} = ${shown}`;
        expect(failure?.name, label).not.toBe('NetworkError');
        // A wrong code is counted, whatever it looks like.
        if (failure && failure.code !== 'INVALID_OTP_CODE') expect.soft(workIn(changes), label).toEqual([]);
        expect.soft(JSON.stringify([reply, changes]), label).not.toMatch(/beta-|@beta\.test/);
      }
    }
  },
);
