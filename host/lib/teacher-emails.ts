import { and, inArray, isNotNull } from 'drizzle-orm';
import { type Database, schema } from '../../db/client.ts';
import type { Caller } from './identity/tenant.ts';
import { ofTenant } from './rows.ts';

const { teachers } = schema;

/**
 * Takes the addresses from teachers who are hidden since the centre switched between school and university: no two
 * teachers can have the same address, and nobody finds these to change theirs.
 */
export async function freeEmails(db: Database, ctx: Caller, emails: (string | null | undefined)[]) {
  const wanted = emails.filter(email => typeof email === 'string');
  if (wanted.length === 0) return;
  await db
    .update(teachers)
    .set({ email: null })
    .where(
      and(
        ofTenant(ctx, teachers),
        isNotNull(teachers.archivedForVerticalSwitchAt),
        inArray(teachers.email, wanted),
      ),
    );
}
