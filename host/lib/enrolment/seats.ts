import { and, count, eq, type SQLWrapper, sql } from 'drizzle-orm';
import { todayUtc } from '../../../common/day.ts';
import { type Database, schema } from '../../../db/client.ts';
import type { Group, Subscription } from '../../../db/schema/index.ts';
import { type Caller, requireTenant } from '../identity/tenant.ts';
import { refused } from '../reasons.ts';
import { ofTenant } from '../rows.ts';
import { generateUniqueAttendanceCode } from './attendance-code.ts';

const { groups, subscriptions } = schema;

/** The enrolments that take a seat of a group, given by its id or by a column that holds one. */
export const seatedIn = (ctx: Caller, groupId: string | SQLWrapper) =>
  and(ofTenant(ctx, subscriptions), eq(subscriptions.groupId, groupId), eq(subscriptions.status, 'active'));

export const countSeated = (db: Database, ctx: Caller, groupId: string | SQLWrapper) =>
  db.$count(subscriptions, seatedIn(ctx, groupId));

/**
 * The centre's group, if it has that one. Until the transaction ends nobody else takes a seat in it, changes it or
 * deletes it. A booking request and an enrolment are locked before their group.
 */
export async function lockGroup(transaction: Database, ctx: Caller, id: string): Promise<Group | undefined> {
  const [group] = await transaction
    .select()
    .from(groups)
    .where(and(eq(groups.id, id), ofTenant(ctx, groups)))
    .for('no key update'); // rows that merely refer to the group need not wait
  return group;
}

/** How things stand in a group while it is locked. */
export interface Seating {
  /** Absent when the centre has no such group. */
  group: Group | undefined;
  taken: number;
  /** The student has one of the seats already. */
  isSeated: boolean;
}

type NewEnrolment = Pick<Subscription, 'groupId' | 'studentId'> &
  Partial<Pick<Subscription, 'status' | 'startDate' | 'endDate' | 'transferredFromSubscriptionId'>>;

/**
 * Enrols a student: the one way to a seat, so that two people never get the last one. Desk, transfer and public
 * booking each have their own rules: `admit` throws the refusal, and what it answers comes back as `admitted`.
 */
export async function takeSeat<Admitted>(
  transaction: Database,
  ctx: Caller,
  wanted: NewEnrolment,
  admit: (seating: Seating) => Admitted | Promise<Admitted>,
) {
  const tenantId = requireTenant(ctx);
  const group = await lockGroup(transaction, ctx, wanted.groupId);
  // A statement of its own: one that had to wait for the lock would still count as of before the wait.
  const seats = await readSeats(transaction, ctx, wanted);
  const admitted = await admit({ group, ...seats });
  if (!group) throw refused('group_not_found', 'Group not found');

  const [enrolment] = await transaction
    .insert(subscriptions)
    .values({
      ...wanted,
      tenantId,
      startDate: wanted.startDate || todayUtc(),
      attendanceCode: await generateUniqueAttendanceCode(transaction, tenantId),
    })
    .returning();
  return { enrolment: enrolment as Subscription, group, admitted };
}

async function readSeats(db: Database, ctx: Caller, { groupId, studentId }: NewEnrolment) {
  const [seats] = await db
    .select({
      taken: count(),
      isSeated: sql<boolean | null>`bool_or(${eq(subscriptions.studentId, studentId)})`,
    })
    .from(subscriptions)
    .where(seatedIn(ctx, groupId));
  return { taken: seats?.taken ?? 0, isSeated: seats?.isSeated ?? false };
}
