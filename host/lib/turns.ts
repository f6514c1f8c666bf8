import { type Database, schema } from '../../db/client.ts';

const { centerSettings } = schema;

/** Work that only one of a centre's computers may do at a time. The kinds don't wait for each other. */
export type Matter = 'import' | 'booking_otp' | 'new_student' | 'settlement';

/**
 * Waits until no other transaction of the centre does the same kind of work, and then blocks others until this one
 * ends. It locks a row of the centre: an advisory lock could be taken by other centres in the same database.
 */
export async function takeTurn(transaction: Database, tenantId: string, matter: Matter) {
  const { key, tenantId: owner } = centerSettings;
  await transaction
    .insert(centerSettings)
    .values({ tenantId, key: `turn_${matter}` })
    // An upsert also waits for a transaction that is only just inserting the row.
    .onConflictDoUpdate({ target: [owner, key], set: { value: {} } });
}
