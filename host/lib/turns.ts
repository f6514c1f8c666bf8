import { type Database, schema } from '../../db/client.ts';

const { centerSettings } = schema;

/** What a centre's computers do one after the other. Each has a row of its own: an import can take half a minute. */
export type Matter = 'import' | 'booking_otp' | 'new_student' | 'settlement';

/**
 * Waits until no other transaction of the centre is at the same matter, and keeps the turn until this one ends.
 * The row is the centre's own, so that no other centre of the shared database can hold it: an advisory lock is
 * anybody's.
 */
export async function takeTurn(transaction: Database, tenantId: string, matter: Matter) {
  const { key, tenantId: owner } = centerSettings;
  await transaction
    .insert(centerSettings)
    .values({ tenantId, key: `turn_${matter}` })
    // Waits for the row's first insert as well as for its lock.
    .onConflictDoUpdate({ target: [owner, key], set: { value: {} } });
}
