/*
 * Stores the tiers, gives about a sixth of the students a membership and writes the matching audit
 * entries. Students must be there first, and memberships are stored before their audit, since
 * `historyOf` works from the stored rows. Two kinds are made: bought ones with a price, an end and
 * a payment, and given ones with a tier and a note. `historyOf` tells them apart by the amount
 * paid.
 */
import { addDays } from '../../common/day.ts';
import { PAYMENT_METHODS } from '../../common/memberships.ts';
import { schema } from '../../db/client.ts';
import type { MembershipTier, StudentMembership } from '../../db/schema/index.ts';
import { EXPIRY_REASON } from '../../host/lib/memberships/changes.ts';
import { instantOn, type NewRow, type Sample } from './context.ts';

/**
 * Gold and the top students have to stay first, as `addMemberships` takes the first two stored
 * tiers by position.
 */
const TIERS: NewRow<typeof schema.membershipTiers>[] = [
  {
    name: 'Gold',
    nameAr: 'ذهبية',
    description: 'اشتراك ترم كامل بأولوية في الحجز',
    rank: 3,
    color: '#ffd700',
    entryMode: 'paid',
    priceEgp: 600,
    durationDays: 120,
    discountGroupsPercent: 10,
    discountProductsPercent: 15,
    priorityBooking: true,
    priorityBookingExtraSeats: 2,
  },
  {
    name: 'Top students',
    nameAr: 'الأوائل',
    description: 'لأوائل امتحانات الشهر',
    rank: 4,
    color: '#7c3aed',
    discountProductsPercent: 25,
    freeLessonsPerMonth: 2,
  },
  {
    name: 'Silver',
    nameAr: 'فضية',
    rank: 2,
    color: '#c0c0c0',
    entryMode: 'auto',
    autoMinSpendEgp: 350,
    discountProductsPercent: 5,
  },
  {
    name: 'Summer offer',
    nameAr: 'عرض الصيف',
    rank: 1,
    color: '#cd7f32',
    discountGroupsPercent: 5,
    archived: true,
  },
];

/** Bought memberships, some of which have expired, and a few that were given. `addShop` adds those by spending. */
export async function addMemberships(sample: Sample) {
  const { add, rows, random, today, staff } = sample;
  const [gold, top] = (await add(schema.membershipTiers, TIERS)) as [MembershipTier, MembershipTier];
  const students = random.shuffle(rows(schema.students));
  // `slice` drops the fraction: 100 students give 16 memberships, of which 0, 4, 8 and 12 are
  // given and the other 12 bought.
  const memberships = students.slice(0, students.length / 6).map((student, index) => {
    const day = random.day(addDays(today, -170), today);
    // A membership can't begin before its student was added, so the later of the two times counts.
    const startsAt = new Date(Math.max(+instantOn(day), +student.createdAt));
    const usual = { studentId: student.id, startsAt, assignedByUserId: random.pick(staff).id };
    if (index % 4 === 0) return { ...usual, tierId: top.id, notes: 'من أوائل امتحان الشهر' };

    // Gold lasts 120 days and the start is drawn from the last 170, so purchases from more than
    // 120 days ago come out as expired.
    const expiresAt = new Date(+startsAt + Number(gold.durationDays) * 86_400_000);
    const paymentMethod = random.pick(['cash', ...PAYMENT_METHODS.slice(0, 3)]);
    return {
      ...usual,
      tierId: gold.id,
      entryMode: 'paid',
      status: expiresAt < new Date() ? 'expired' : 'active',
      expiresAt,
      paidAmountEgp: gold.priceEgp,
      paymentMethod,
      paymentReference: paymentMethod === 'cash' ? null : random.text('123456789', 9),
      paidAt: startsAt,
    } as const;
  });
  const stored = await add(schema.studentMemberships, memberships);
  await add(schema.membershipAudit, stored.flatMap(historyOf));
}

function historyOf(membership: StudentMembership): NewRow<typeof schema.membershipAudit>[] {
  const { studentId, tierId, paidAmountEgp, paymentMethod, paymentReference, expiresAt } = membership;
  // Cash has no reference, and `filter` drops the null: an amount of 600 gives `600 EGP · cash`.
  // For a given membership this text isn't used, as its notes are the reason.
  const payment = [`${paidAmountEgp} EGP`, paymentMethod, paymentReference].filter(Boolean).join(' · ');
  const start = {
    studentId,
    toTierId: tierId,
    action: paidAmountEgp ? 'paid' : 'assigned',
    reason: paidAmountEgp ? payment : membership.notes,
    actorUserId: membership.assignedByUserId,
    createdAt: membership.startsAt,
  } as const;
  // Given memberships have no `expiresAt`, and bought ones may still run: both have just the first
  // entry. An expired one gets a second, dated at its end and without an actor.
  if (membership.status === 'active' || !expiresAt) return [start];
  return [
    start,
    { studentId, fromTierId: tierId, action: 'expired', reason: EXPIRY_REASON, createdAt: expiresAt },
  ];
}
