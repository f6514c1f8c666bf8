import { and, inArray } from 'drizzle-orm';
import { now } from '../../../common/clock.ts';
import { DAY_MS } from '../../../common/day.ts';
import { textOrNull } from '../../../common/input.ts';
import { isOverdue, NOTES_LENGTH } from '../../../common/memberships.ts';
import { readUuid } from '../../../common/uuid.ts';
import { type Database, schema } from '../../../db/client.ts';
import type { MembershipTier, StudentMembership } from '../../../db/schema/index.ts';
import { requirePermission } from '../identity/permissions.ts';
import type { SessionContext } from '../identity/session.ts';
import { requireTenant } from '../identity/tenant.ts';
import { codedError, refused } from '../reasons.ts';
import { ownedRows } from '../rows.ts';
import { together } from '../together.ts';
import { actionOf, activeIn, expireMemberships, lockStudents, placeOnTier, type Terms } from './changes.ts';
import { cut, type PaymentInput, readPayment, requireId } from './input.ts';
import { tiers } from './tiers.ts';

const { studentMemberships, students } = schema;
const studentNotFound = () => codedError('STUDENT_NOT_FOUND', 'Student not found');
const ownStudents = ownedRows(students, 'Student', studentNotFound);

export interface Assignment {
  studentId: string;
  tierId: string;
  notes?: string | null;
  expiresAt?: Date | string | null;
  payment?: PaymentInput | null;
}

export interface BulkAssignment {
  tierId: string;
  studentIds: string[];
  notes?: string | null;
  expiresAt?: Date | string | null;
}

export async function assignOne(db: Database, ctx: SessionContext, input: Assignment) {
  const [, tier, student] = await together(
    () => requirePermission(ctx, 'memberships.assign'),
    () => {
      requireTenant(ctx);
      requireId(input.studentId, 'studentId');
      return findOpenTier(db, ctx, requireId(input.tierId, 'tierId'));
    },
    () => ownStudents.find(db, ctx, input.studentId),
  );
  const payment = tier.entryMode === 'paid' && input.payment ? readPayment(input.payment) : undefined;
  const isPaid = typeof payment?.paidAmountEgp === 'number';
  const terms: Terms = {
    ...usualTerms(ctx, tier, input),
    ...payment,
    entryMode: isPaid ? 'paid' : 'manual',
  };
  const reason = isPaid ? describePayment(terms) : (terms.notes ?? null);

  return db.transaction(async transaction => {
    const { existing, held } = await lockMemberships(transaction, tier.tenantId, [student.id], tier);
    if (!existing.has(student.id)) throw studentNotFound();
    const from = held.get(student.id);
    if (from?.tierId === tier.id) return { membership: from, action: 'noop' as const };
    const move = { studentId: student.id, from };
    const [membership] = await placeOnTier(transaction, [move], terms, reason);
    return {
      membership: membership as StudentMembership,
      action: actionOf(terms, move) as 'assigned' | 'changed' | 'paid',
    };
  });
}

/** Records no payments, not even for tiers that are bought. */
export async function assignMany(db: Database, ctx: SessionContext, input: BulkAssignment) {
  const tenantId = requireTenant(ctx);
  const tierId = requireId(input.tierId, 'tierId');
  const listed = Array.isArray(input.studentIds) ? input.studentIds.flatMap(id => textOrNull(id) ?? []) : [];
  if (listed.length === 0) throw refused('nobody_chosen', 'studentIds is required');
  // Another text would make the database refuse the whole batch.
  const ids = listed.flatMap(id => readUuid(id) ?? []);
  const tier = await findOpenTier(db, ctx, tierId);
  const terms = usualTerms(ctx, tier, input);

  return db.transaction(async transaction => {
    const { existing, held } = await lockMemberships(transaction, tenantId, ids, tier);
    const moves = [...existing]
      .map(studentId => ({ studentId, from: held.get(studentId) }))
      .filter(({ from }) => from?.tierId !== tier.id);
    await placeOnTier(transaction, moves, terms, terms.notes ? `bulk-assign: ${terms.notes}` : 'bulk-assign');
    return {
      assigned: moves.length,
      switched: moves.filter(({ from }) => from).length,
      alreadyOnTier: existing.size - moves.length,
      skippedCrossTenant: listed.length - ids.filter(id => existing.has(id)).length,
    };
  });
}

async function findOpenTier(db: Database, ctx: SessionContext, id: string) {
  const tier = await tiers.find(db, ctx, id);
  if (tier.archived) throw codedError('TIER_ARCHIVED', 'Cannot assign an archived tier.');
  return tier;
}

function usualTerms(
  ctx: SessionContext,
  tier: MembershipTier,
  { notes, expiresAt }: Pick<Assignment, 'notes' | 'expiresAt'>,
): Terms {
  const usualExpiry = tier.durationDays ? new Date(+now() + tier.durationDays * DAY_MS) : null;
  return {
    tenantId: tier.tenantId,
    tierId: tier.id,
    expiresAt: expiresAt ? new Date(expiresAt) : usualExpiry,
    assignedByUserId: ctx.user.id,
    notes: cut(notes, NOTES_LENGTH),
  };
}

const describePayment = ({ paidAmountEgp, paymentMethod, paymentReference, notes }: Terms) =>
  [`${paidAmountEgp} EGP`, paymentMethod ?? '?', paymentReference, notes].filter(Boolean).join(' · ');

/**
 * Locks the students that still exist and their active memberships. An expired membership of the wanted tier is ended,
 * so that the new one renews it.
 */
async function lockMemberships(
  transaction: Database,
  tenantId: string,
  studentIds: string[],
  wanted: MembershipTier,
) {
  const [existing, active] = await together(
    () => lockStudents(transaction, tenantId, studentIds),
    () =>
      transaction
        .select()
        .from(studentMemberships)
        .where(and(activeIn(tenantId), inArray(studentMemberships.studentId, studentIds)))
        .orderBy(studentMemberships.id)
        .for('update'),
  );
  const held = new Map(active.map(membership => [membership.studentId, membership]));
  const renewing = active.filter(row => row.tierId === wanted.id && isOverdue(row)).map(row => row.studentId);
  if (renewing.length > 0) await expireMemberships(transaction, tenantId, renewing);
  for (const studentId of renewing) held.delete(studentId);
  return { existing: new Set(existing.map(({ id }) => id)), held };
}
