import { and, eq, inArray, or } from 'drizzle-orm';
import { isRival, isSecondSeat } from '../../../common/second-seat.ts';
import { type Database, schema } from '../../../db/client.ts';
import type { Subscription } from '../../../db/schema/index.ts';
import { branchOfGroup } from '../branches.ts';
import type { Caller } from '../identity/tenant.ts';
import { codedError } from '../reasons.ts';
import { ofTenant, referredBy } from '../rows.ts';
import { together } from '../together.ts';
import { activeEnrolments, groupsOf, runningGroups } from './seats.ts';

const { branches, groups, semesters, subscriptions } = schema;

export type OtherGroup = Awaited<ReturnType<typeof findOtherGroups>>[number];

/**
 * Mostly, a second seat in a subject is a mistake: the student has moved, or was booked twice. So staff are asked, unless
 * he sits only in groups that they know of (`alsoIn`). Other callers leave `alsoIn` out, and are never refused. Whoever
 * is transferred from `oldGroupId` goes on beside the groups that he sat beside there, such as a revision group.
 */
export async function refuseSecondSeat(
  db: Database,
  ctx: Caller,
  seat: Pick<Subscription, 'studentId' | 'groupId'>,
  alsoIn?: string[],
  oldGroupId?: string,
) {
  if (!alsoIn) return;
  const others = await findOtherGroups(db, ctx, seat, oldGroupId);
  if (others.some(({ id }) => !alsoIn.includes(id)))
    throw codedError('SECOND_SEAT_UNCONFIRMED', 'The student sits in another group of the subject', others);
}

async function findOtherGroups(
  db: Database,
  ctx: Caller,
  { studentId, groupId }: Pick<Subscription, 'studentId' | 'groupId'>,
  oldGroupId?: string,
) {
  const { id, name, subjectId } = groups;
  const { name: term, startDate, endDate } = semesters;
  const found = await db
    .select({ id, name, subjectId, branch: branches.name, semester: { name: term, startDate, endDate } })
    .from(groups)
    .leftJoin(semesters, referredBy(ctx, semesters, groups.semesterId))
    .leftJoin(branches, branchOfGroup(db, ctx))
    .where(
      and(
        ofTenant(ctx, groups),
        or(
          eq(id, groupId),
          oldGroupId ? eq(id, oldGroupId) : undefined,
          and(inArray(id, groupsOf(db, ctx, studentId)), runningGroups(db, ctx)),
        ),
      ),
    )
    .orderBy(groups.createdAt);
  const [group, old] = [groupId, oldGroupId].map(wanted => found.find(({ id }) => id === wanted));
  const wasBeside = (other: (typeof found)[number]) => old && (other === old || isSecondSeat(old, other));
  return found.filter(other => group && isSecondSeat(group, other) && !wasBeside(other));
}

/** Which of these students sit in the group, or would get a second seat in the subject there. */
export async function findSeated(db: Database, ctx: Caller, groupId: string, studentIds: string[]) {
  const { id, subjectId } = groups;
  const { startDate, endDate } = semesters;
  const place = { id, subjectId, semester: { startDate, endDate } };
  const [[group], seats] = await together(
    () =>
      db
        .select(place)
        .from(groups)
        .leftJoin(semesters, referredBy(ctx, semesters, groups.semesterId))
        .where(and(ofTenant(ctx, groups), eq(id, groupId))),
    () =>
      db
        .select({ ...place, studentId: subscriptions.studentId })
        .from(subscriptions)
        .innerJoin(groups, referredBy(ctx, groups, subscriptions.groupId))
        .leftJoin(semesters, referredBy(ctx, semesters, groups.semesterId))
        .where(
          and(
            activeEnrolments(ctx),
            inArray(subscriptions.studentId, studentIds),
            or(eq(id, groupId), runningGroups(db, ctx)),
          ),
        ),
  );
  return new Set(seats.filter(seat => group && isRival(group, seat)).map(({ studentId }) => studentId));
}
