import { expect, test } from 'vitest';
import { ALPHA, BETA, startCentre } from '../../tests/support/centre.ts';

const { api, host, make, query, hostOf } = await startCentre();
const { memberships } = api;
const LONG_AGO = '2020-01-01T00:00:00Z';

let rank = 100;
const tier = (values = {}) => memberships.createTier({ name: `Tier ${++rank}`, rank, ...values });
const paidTier = () => tier({ entryMode: 'paid', priceEgp: 300, durationDays: 30 });
const student = async () => (await make.student()).id;
const actionsOf = async (id: string) => (await memberships.getStudentHistory(id)).map(({ action }) => action);

test('a tier keeps only what its way of entry uses, in whole numbers', async () => {
  const made = await host.call('memberships.createTier', {
    name: ' Gold ',
    rank: 2.5,
    entryMode: 'PAID',
    priceEgp: '499.5',
    durationDays: '',
    autoMinSpendEgp: 100,
    discountGroupsPercent: 150,
    discountProductsPercent: 12.5,
    priorityBookingExtraSeats: 3,
    archived: true,
  });
  expect(made).toMatchObject({
    name: 'Gold',
    rank: 3,
    entryMode: 'paid',
    priceEgp: 500,
    durationDays: null,
    autoMinSpendEgp: null,
    discountGroupsPercent: 100,
    discountProductsPercent: 13,
    priorityBookingExtraSeats: 0,
    archived: false,
  });
  const changed = await memberships.updateTier({ id: made.id, entryMode: 'manual', name: undefined });
  expect(changed).toEqual({ ...made, entryMode: 'manual', priceEgp: null, updatedAt: changed.updatedAt });
});

test('names and ranks are unique among live tiers only', async () => {
  const first = await tier({ name: 'Silver', rank: 7 });
  await expect(tier({ name: 'SILVER' })).rejects.toMatchObject({ code: 'TIER_NAME_TAKEN' });
  await expect(tier({ rank: 7 })).rejects.toMatchObject({ code: 'TIER_RANK_TAKEN' });
  await memberships.archiveTier(first.id);
  const studentId = await student();
  await expect(memberships.assignTier({ studentId, tierId: first.id })).rejects.toMatchObject({
    code: 'TIER_ARCHIVED',
  });
  await tier({ name: 'SILVER' });
  await expect(memberships.unarchiveTier(first.id)).rejects.toMatchObject({
    message: 'Cannot restore — another active tier already uses this name.',
  });
});

test('a payment is recorded for a paid tier, and outlives its membership in revenue and receipt', async () => {
  const [studentId, free, bought] = [await student(), await tier(), await paidTier()];
  const paidAt = '2021-05-01T00:00:00Z';
  const payment = { amountEgp: '299.5', method: 'Cash', reference: 'R-17', paidAt };
  const given = await memberships.assignTier({ studentId, tierId: free.id, payment });
  expect(given).toMatchObject({ action: 'assigned', membership: { paidAmountEgp: null, expiresAt: null } });
  expect(await memberships.getReceiptData(given.membership.id)).toBeNull();

  const { membership } = await memberships.assignTier({ studentId, tierId: bought.id, payment });
  expect(Math.round((Number(membership.expiresAt) - Number(membership.startsAt)) / 86_400_000)).toBe(30);
  expect(await memberships.assignTier({ studentId, tierId: bought.id, payment })).toEqual({
    action: 'noop',
    membership,
  });
  expect(await memberships.cancelMembership({ studentId, reason: 'سافر' })).toEqual({ hadActive: true });
  expect(await memberships.cancelMembership({ studentId })).toEqual({ hadActive: false });

  expect(await memberships.getStudentHistory(studentId)).toMatchObject([
    { action: 'cancelled', reason: 'سافر', fromTier: bought, toTier: null },
    { action: 'paid', reason: '300 EGP · cash · R-17', fromTier: free, toTier: bought },
    { action: 'assigned', fromTier: null },
  ]);
  expect(await memberships.revenueSummary({ from: paidAt, to: paidAt })).toMatchObject({
    totalRevenue: 300,
    salesCount: 1,
    byTier: [{ tierId: bought.id, count: 1, revenue: 300 }],
    byMethod: [{ method: 'cash', count: 1, revenue: 300 }],
  });
  expect(await memberships.getReceiptData(membership.id)).toMatchObject({
    membership: { paidAmountEgp: 300 },
  });
});

test('a membership that has run out is renewed, and paid for once though two desks try', async () => {
  const [studentId, { id: tierId }] = [await student(), await paidTier()];
  await memberships.assignTier({ studentId, tierId, expiresAt: LONG_AGO });
  const renew = () => memberships.assignTier({ studentId, tierId, payment: { amountEgp: 300 } });
  await Promise.allSettled([renew(), renew()]);
  expect(await actionsOf(studentId)).toEqual(['paid', 'expired', 'assigned']);
  expect(await memberships.listMembers(tierId)).toMatchObject([{ membership: { paidAmountEgp: 300 } }]);
});

test('many students are placed at once, each counted for what happened', async () => {
  const [{ id: tierId }, other] = [await paidTier(), await tier()];
  const [there, lapsed, moved, fresh] = await Promise.all([student(), student(), student(), student()]);
  const stranger = (await make.student({ tenantId: BETA })).id;
  await memberships.assignTier({ studentId: there, tierId });
  await memberships.assignTier({ studentId: lapsed, tierId, expiresAt: LONG_AGO });
  await memberships.assignTier({ studentId: moved, tierId: other.id });
  const offered = await memberships.listEligibleStudents(tierId);
  expect(offered.map(({ studentId }) => studentId)).not.toContain(there);
  expect(offered.find(({ studentId }) => studentId === moved)?.currentTier).toMatchObject({ id: other.id });

  const studentIds = [there, lapsed, moved, fresh, fresh.toUpperCase(), stranger, 'nobody', ' '];
  expect(await memberships.bulkAssign({ tierId, studentIds, notes: 'أوائل' })).toEqual({
    assigned: 3,
    switched: 1,
    alreadyOnTier: 1,
    skippedCrossTenant: 2,
  });
  expect(await actionsOf(lapsed)).toEqual(['assigned', 'expired', 'assigned']);
  expect((await memberships.getStudentHistory(moved))[0]).toMatchObject({
    action: 'changed',
    reason: 'bulk-assign: أوائل',
  });
  expect(await memberships.listMembers(tierId)).toHaveLength(4);
});

test('a large centre’s students are listed up to a limit, and a search finds the others', async () => {
  const { id: tierId } = await tier();
  await query(
    `insert into students (tenant_id, full_name) select $1, 'أ' || n from generate_series(1, 500) n`,
    [ALPHA],
  );
  const { id } = await make.student({ fullName: 'يُسرى', phone: '+20 155 123 4567' });
  const offers = async (search?: string) =>
    (await memberships.listEligibleStudents({ tierId, search })).some(({ studentId }) => studentId === id);
  expect([await offers(), await offers('يسري'), await offers('01551234')]).toEqual([false, true, true]);
});

test('another centre reaches nothing, and a teacher assigns nothing', async () => {
  const [studentId, { id: tierId }] = [await student(), await paidTier()];
  const { membership } = await memberships.assignTier({ studentId, tierId, payment: { amountEgp: 0 } });
  const beta = (await hostOf('owner@beta.test')).api.memberships;
  const foreign = { message: expect.stringContaining('does not belong to your tenant') };
  await expect(beta.listMembers(tierId)).rejects.toMatchObject(foreign);
  await expect(beta.getReceiptData(membership.id)).rejects.toMatchObject(foreign);
  await expect(beta.cancelMembership({ studentId })).rejects.toMatchObject(foreign);
  expect(await beta.getStudentHistory(studentId)).toEqual([]);
  expect(await beta.summary()).toEqual({ tierCount: 0, activeMembers: 0 });
  const teacher = (await hostOf('teacher@alpha.test')).api.memberships;
  await expect(teacher.cancelMembership({ studentId })).rejects.toMatchObject({ code: 'PERMISSION_DENIED' });
});
