/*
 * Checks the codes with which families prepay a booking, and counts their uses. `findUsableCode`
 * only reads, so its answer can be out of date by the time the booking is stored. `claimUse`
 * therefore repeats the checks of status and count in its update, but leaves the expiry and the
 * group to the earlier call.
 */
import { and, type Column, eq, gte, isNull, lt, or, sql } from 'drizzle-orm';
import { now } from '../../../common/clock.ts';
import { type Database, schema } from '../../../db/client.ts';
import type { Caller } from '../identity/tenant.ts';
import { codedError } from '../reasons.ts';
import { ofTenant } from '../rows.ts';

const { bookingCodes: codes } = schema;

/** On a printed card, families can't tell O from 0, nor I from 1. */
const asOnCard = (code: Column | string) => sql`translate(${code}, 'OI', '01')`;

/** Refuses a code that can't pay for the group. */
export async function findUsableCode(db: Database, typed: unknown, groupId: string | null) {
  const text = String(typed ?? '').trim();
  if (!text) throw codedError('BOOKING_CODE_INVALID', 'Booking code is required.');
  const alike = await db
    .select()
    .from(codes)
    .where(and(ofTenant(null, codes), eq(asOnCard(codes.code), asOnCard(text))));
  // The exact spelling wins. Otherwise a lookalike counts only if it is the only one: 'AO1' finds
  // a stored 'A0I', as both become 'A01', but with 'A01' stored as well, `alike` has two rows and
  // neither is chosen.
  const code = alike.find(({ code }) => code === text) ?? (alike.length === 1 ? alike[0] : undefined);

  if (!code) throw codedError('BOOKING_CODE_INVALID', 'Invalid booking code.');
  if (code.status !== 'active')
    throw codedError('BOOKING_CODE_INVALID', 'This booking code is no longer active.');
  if (code.expiresAt && code.expiresAt < now()) {
    throw codedError('BOOKING_CODE_EXPIRED', 'This booking code has expired.');
  }
  if (code.usedCount >= code.maxUses) {
    throw codedError('BOOKING_CODE_USED', 'This booking code has already been used.');
  }
  // Passes if either side names no group.
  if (code.groupId && groupId && code.groupId !== groupId) {
    throw codedError('BOOKING_CODE_GROUP_MISMATCH', 'This booking code is for a different group.');
  }
  return code;
}

export async function hasUsableCode(db: Database, ctx: Caller) {
  const isUnexpired = or(isNull(codes.expiresAt), gte(codes.expiresAt, now()));
  const [usable] = await db
    .select({ id: codes.id })
    .from(codes)
    .where(
      and(ofTenant(ctx, codes), eq(codes.status, 'active'), lt(codes.usedCount, codes.maxUses), isUnexpired),
    )
    .limit(1);
  return usable !== undefined;
}

/** Checks and counts in one statement, so that a code isn't used too often if families book at the same moment. */
export async function claimUse(transaction: Database, id: string) {
  // An update reads the old row in all its expressions, so the status has to add the 1 as well.
  // With `maxUses` 3 and `usedCount` 2, 3 >= 3 gives 'used'.
  const usedCount = sql`${codes.usedCount} + 1`;
  const { rowCount } = await transaction
    .update(codes)
    .set({ usedCount, status: sql`case when ${usedCount} >= ${codes.maxUses} then 'used' else 'active' end` })
    .where(
      and(
        eq(codes.id, id),
        ofTenant(null, codes),
        eq(codes.status, 'active'),
        lt(codes.usedCount, codes.maxUses),
      ),
    );
  // No row matched, for example because another booking took the last use after `findUsableCode`
  // had read the code. The error also undoes the caller's transaction.
  if (!rowCount) {
    throw codedError(
      'BOOKING_CODE_USED',
      'This booking code has just been used. Please use a different code.',
    );
  }
}
