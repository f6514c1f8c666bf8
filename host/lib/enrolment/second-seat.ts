import { and, eq, inArray, or } from 'drizzle-orm';
import { isSecondSeat } from '../../../common/second-seat.ts';
import { type Database, schema } from '../../../db/client.ts';
import type { Subscription } from '../../../db/schema/index.ts';
import { branchOfGroup } from '../branches.ts';
import type { Caller } from '../identity/tenant.ts';
import { codedError } from '../reasons.ts';
import { ofTenant, referredBy } from '../rows.ts';
import { groupsOf, runningGroups } from './seats.ts';

const { branches, groups, semesters } = schema;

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
