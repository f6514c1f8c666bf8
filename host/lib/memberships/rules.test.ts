import { eq, sql } from 'drizzle-orm';
import { afterAll, expect, test, vi } from 'vitest';
import { schema } from '../../../db/client.ts';
import { ALPHA, BETA } from '../../../local/sample/index.ts';
import { createBuilders } from '../../../tests/support/builders.ts';
import { startDatabase } from '../../../tests/support/database.ts';
import { getActiveMembership } from './active.ts';
import { checkBookingCapacity } from './capacity.ts';
import { checkAndApplyAutoPromotion } from './promotion.ts';

const { membershipAudit, membershipTiers, studentMemberships } = schema;
const { db, stop } = await startDatabase();
afterAll(stop);
const make = createBuilders(db, Date.now);
const LONG_AGO = new Date('2020-01-01');

const tier = (rank: number, values: Partial<typeof membershipTiers.$inferInsert> = {}) =>
  make.row(membershipTiers, { name: `Tier ${rank}`, rank, ...values });

async function memberOf(tierId: string, values: Partial<typeof studentMemberships.$inferInsert> = {}) {
  const { id: studentId } = await make.student();
  await make.row(studentMemberships, { studentId, tierId, ...values });
  return studentId;
}

const historyOf = (studentId: string) =>
  db.select().from(membershipAudit).where(eq(membershipAudit.studentId, studentId));

test('an overdue membership is ended once, however many read it', async () => {
  const { id } = await tier(1);
  const studentId = await memberOf(id, { expiresAt: LONG_AGO });
  const reads = await Promise.all([1, 2, 3, 4].map(() => getActiveMembership(db, ALPHA, studentId)));
  expect(reads.filter(Boolean)).toEqual([]);
  expect(await historyOf(studentId)).toMatchObject([{ action: 'expired', fromTierId: id, toTierId: null }]);
});

test('an expiry that fails spares the transaction around it', async () => {
  const studentId = await memberOf((await tier(2)).id, { expiresAt: LONG_AGO });
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  await db.transaction(async transaction => {
    await transaction.execute(sql`set local role pg_read_all_data`);
    expect(await getActiveMembership(transaction, ALPHA, studentId)).toBeUndefined();
  });
  expect(warn).toHaveBeenCalledOnce();
  expect(await historyOf(studentId)).toEqual([]);
});

test('a full group has extra seats for a tier with priority, shared by all', async () => {
  const priority = await tier(3, { priorityBooking: true, priorityBookingExtraSeats: 2 });
  const member = await memberOf(priority.id);
  const lapsed = await memberOf(priority.id, { expiresAt: LONG_AGO });
  const { id: groupId } = await make.group({ capacity: 1 });
  const ask = (studentId: string | null, tenantId = ALPHA) =>
    checkBookingCapacity(db, { tenantId, groupId, studentId });

  await make.enrolment({ groupId, status: 'cancelled' });
  expect(await ask(null)).toMatchObject({ allowed: true, reason: 'OK', currentCount: 0 });
  await make.enrolment({ groupId });
  expect(await ask(lapsed)).toMatchObject({ allowed: false, reason: 'GROUP_FULL', effectiveCapacity: 1 });
  await make.enrolment({ groupId });
  expect(await ask(member)).toMatchObject({ allowed: true, byPriorityBooking: true, effectiveCapacity: 3 });
  await make.enrolment({ groupId });
  expect(await ask(member)).toMatchObject({ allowed: false, reason: 'GROUP_FULL_EVEN_FOR_PRIORITY' });
  expect(await ask(member, BETA)).toMatchObject({ allowed: false, reason: 'CROSS_TENANT', currentCount: 0 });

  await db.update(schema.groups).set({ capacity: 0 }).where(eq(schema.groups.id, groupId));
  expect(await ask(null)).toMatchObject({ allowed: true, reason: 'OK' });
});

test('spending or attendance promotes to the best tier earned, but never over the word of staff', async () => {
  const silver = await tier(10, { entryMode: 'auto', autoMinSpendEgp: 500, autoMinAttendance: 1 });
  const gold = await tier(11, { entryMode: 'auto', autoMinSpendEgp: 1000 });
  await tier(12, { entryMode: 'auto', autoMinSpendEgp: 0 });
  await tier(13, { entryMode: 'auto', autoMinSpendEgp: 1, archived: true });
  const { id: productId } = await make.row(schema.products, { name: 'Notes' });
  const promote = (studentId: string) =>
    checkAndApplyAutoPromotion(db, { tenantId: ALPHA, studentId, actor: null });
  async function spend(studentId: string, total: string) {
    await make.row(schema.productSales, { productId, studentId, qty: 1, unitPrice: total, total });
    return promote(studentId);
  }

  const { id: studentId } = await make.student();
  expect(await promote(studentId)).toEqual({ promoted: false });
  const session = await make.row(schema.attendanceSessions, { groupId: (await make.group()).id });
  await make.row(schema.attendanceCheckins, { sessionId: session.id, studentId });
  expect(await promote(studentId)).toEqual({ promoted: true, fromTier: null, toTier: silver });
  expect(await spend(studentId, '999.99')).toEqual({ promoted: false });
  expect(await spend(studentId, '0.01')).toEqual({ promoted: true, fromTier: silver, toTier: gold });
  expect((await historyOf(studentId)).map(entry => entry.reason)).toEqual([
    'spend=0 EGP · attendance=1',
    'spend=1000 EGP · attendance=1',
  ]);

  expect(await spend((await make.student()).id, '2000')).toMatchObject({ toTier: gold });
  expect(await spend(await memberOf(silver.id), '2000')).toEqual({ promoted: false });
});
