/*
 * Sends operations values that are missing, of the wrong type or far too large, and checks that
 * they are refused without leaving work behind. `nonsense` supplies the bad values for one part of
 * a valid example, and `variantsOf` yields the examples spoilt with them. `isTolerated` decides
 * which may be accepted after all. A table of single cases then pins down exact codes.
 */
import { expect, test } from 'vitest';
import { byGroup, startCentres } from './centres.ts';
import { workIn } from './journal.ts';
import { type Fault, isTolerated } from './tolerated.ts';
import { variantsOf } from './variants.ts';

const { ours, operations, attempt } = await startCentres();

/** Takes a regular expression that backtracks a noticeable time. */
const longText = (pairs: number) => `a@${'1.'.repeat(pairs)}@`;
/**
 * 200,003 characters long.
 */
const HUGE_TEXT = longText(100_000);
/** More values than a statement can have. */
const HUGE_COUNT = 70_000;

/**
 * The replacements depend on the type of the valid part. `{ length: 9 }` gets past a check that
 * looks only at the length of a text. The huge array repeats a valid element, so that its size is
 * the only thing wrong. Objects and booleans fall through to the last line.
 */
function nonsense(part: unknown): Partial<Record<Fault, unknown>> {
  if (typeof part === 'string')
    return { absent: undefined, mistyped: { length: 9 }, number: 7, huge: HUGE_TEXT };
  if (typeof part === 'number') return { absent: undefined, mistyped: 'many', huge: 1e300 };
  if (Array.isArray(part)) return { absent: undefined, mistyped: 7, huge: Array(HUGE_COUNT).fill(part[0]) };
  return { absent: null, mistyped: 'text' };
}

// Operations that take no value have nothing to spoil.
test.each(byGroup(operations.filter(({ value }) => value !== undefined)))(
  '%s refuses absent, wrongly typed and huge values, and changes nothing then',
  async (_, group) => {
    for (const { name, value: valid } of group) {
      for (const { path, how, value } of variantsOf(valid, nonsense)) {
        const { failure, reply, changes } = await attempt({ name, value });
        const place = `${name} ${path}`;
        const label = `${place}, ${how}`;
        // Not soft, unlike the checks after it: this failure ends the test at once.
        expect(failure?.code, label).not.toBe('OUTCOME_UNKNOWN'); // the connection isn't lost
        if (!failure) expect.soft(isTolerated(place, how as Fault), `${label} is accepted`).toBe(true);
        // Wrong codes are counted, so these calls change a row.
        else if (failure.code !== 'INVALID_OTP_CODE') expect.soft(workIn(changes), label).toEqual([]);
        // Holds for accepted values too: no reply or changed row may show data of the other
        // centre.
        expect.soft(JSON.stringify([reply, changes]), label).not.toMatch(/beta-|@beta\.test/);
      }
    }
  },
);

/**
 * Over a million characters: too long for a name in the cases below, but accepted as a proof of
 * payment.
 */
const photo = `data:image/png;base64,${'A'.repeat(1_000_000)}`;
const booking = { studentName: 'Hala', parentPhone: '01005550002' };

// The third entry is the expected code, `undefined` where the value must be accepted. Neighbouring
// cases mark the limits: `longText(9000)`, 18,003 characters, may stand in a student's notes but
// isn't an email address, and the year 0025 stretches a period to 2000 years.
test.each([
  ['subjects.setStatus', { id: ours.subject, status: 'asleep' }, 'INVALID_VALUE'],
  ['groups.update', { id: ours.group, patch: { deliveryMode: 'by post' } }, 'INVALID_VALUE'],
  ['bookingRequests.create', { ...booking, paymentStatus: 7 }, 'INVALID_VALUE'],
  ['bookingRequests.create', { ...booking, paymentStatus: 'paid' }, undefined],
  ['exams.update', { id: ours.exam, patch: { examType: 'oral' } }, undefined],
  ['teachers.update', { id: ours.teacher, patch: { commission: 'NaN' } }, 'INVALID_VALUE'],
  ['commissions.settle', { periodStart: '0025-03-01', periodEnd: '2025-03-31' }, 'PERIOD_TOO_LONG'],
  ['bookingRequests.create', { ...booking, studentName: photo }, 'TEXT_TOO_LONG'],
  ['bookingRequests.create', { ...booking, paymentProofUrl: photo }, undefined],
  ['students.update', { id: ours.student, patch: { notes: longText(9000) } }, undefined],
  ['bookingOtp.request', { email: longText(9000) }, 'INVALID_EMAIL'],
] as const)('%s, case %#, is answered with its code', async (name, value, code) => {
  const { failure } = await attempt({ name, value });
  expect(failure && (failure.code ?? failure.message)).toBe(code);
});
