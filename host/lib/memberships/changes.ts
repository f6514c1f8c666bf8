import { and, eq, inArray, lt, sql } from 'drizzle-orm';
import { now } from '../../../common/clock.ts';
import { type Database, schema } from '../../../db/client.ts';
import type { StudentMembership } from '../../../db/schema/index.ts';
import { together } from '../together.ts';

/*
 * Every change of a membership adds to the student's history, so call these in a transaction. If two desks give one
 * student a membership at once, the unique index refuses the second.
 */

const { membershipAudit, studentMemberships, students } = schema;

export const EXPIRY_REASON = 'auto-expired on read (expiresAt passed)';

type Entry = typeof membershipAudit.$inferInsert;

export const activeIn = (tenantId: string) =>
  and(eq(studentMemberships.tenantId, tenantId), eq(studentMemberships.status, 'active'));

/**
 * Locks the students that still exist, so that none is deleted before the transaction ends. Students are always locked
 * before their memberships: in another order two transactions could wait for each other.
 */
export const lockStudents = (transaction: Database, tenantId: string, ids: string[]) =>
  transaction
    .select({ id: students.id })
    .from(students)
    .where(and(eq(students.tenantId, tenantId), inArray(students.id, ids)))
    .orderBy(students.id)
    .for('key share')
    .execute();

export const expireMemberships = (transaction: Database, tenantId: string, studentIds: string[]) =>
  endMemberships(transaction, tenantId, studentIds, {
    action: 'expired',
    reason: EXPIRY_REASON,
  });

/** Returns how many memberships were ended. */
export async function endMemberships(
  transaction: Database,
  tenantId: string,
  studentIds: string[],
  entry: { action: 'expired' | 'cancelled' } & Pick<Entry, 'reason' | 'actorUserId'>,
) {
  const [, ended] = await together(
    () => lockStudents(transaction, tenantId, studentIds),
    () =>
      transaction
        .update(studentMemberships)
        .set({ status: entry.action })
        .where(
          and(
            activeIn(tenantId),
            inArray(studentMemberships.studentId, studentIds),
            // The expired membership may have been renewed meanwhile.
            entry.action === 'expired' ? lt(studentMemberships.expiresAt, now()) : undefined,
          ),
        )
        .returning(),
  );
  await appendHistory(
    transaction,
    ended.map(({ studentId, tierId }) => ({ ...entry, tenantId, studentId, fromTierId: tierId })),
  );
  return ended.length;
}

/** `from` is the membership that the new one replaces. */
export interface Move {
  studentId: string;
  from: StudentMembership | undefined;
}

export type Terms = Omit<typeof studentMemberships.$inferInsert, 'studentId'>;

const ACTION_OF_MODE = { paid: 'paid', auto: 'promoted_auto', manual: undefined } as const;

export const actionOf = ({ entryMode = 'manual' }: Terms, { from }: Move) =>
  ACTION_OF_MODE[entryMode] ?? (from ? 'changed' : 'assigned');

/** Gives the students memberships on the same terms. Those that are replaced get no entry in the history. */
export async function placeOnTier(transaction: Database, moves: Move[], terms: Terms, reason: string | null) {
  if (moves.length === 0) return [];
  const { tenantId, tierId, assignedByUserId } = terms;
  const replaced = moves.flatMap(({ from }) => from?.id ?? []);
  const studentIds = moves.map(({ studentId }) => studentId);
  await together(
    () => lockStudents(transaction, tenantId, studentIds),
    () =>
      transaction
        .update(studentMemberships)
        .set({ status: 'cancelled' })
        .where(and(activeIn(tenantId), inArray(studentMemberships.id, replaced))),
  );

  const entries = moves.map(
    (move): Entry => ({
      tenantId,
      studentId: move.studentId,
      fromTierId: move.from?.tierId,
      toTierId: tierId,
      action: actionOf(terms, move),
      reason,
      actorUserId: assignedByUserId,
    }),
  );
  const [placed] = await together(
    () =>
      transaction
        .insert(studentMemberships)
        .values(studentIds.map(studentId => ({ ...terms, studentId })))
        .returning(),
    () => appendHistory(transaction, entries),
  );
  return placed;
}

async function appendHistory(transaction: Database, entries: Entry[]) {
  if (entries.length === 0) return;
  // Not `now()`, which is the same for a whole transaction: an expiry must come before the renewal that follows it.
  const values = entries.map(entry => ({ ...entry, createdAt: sql`clock_timestamp()` }));
  await transaction.insert(membershipAudit).values(values);
}
