import { and, eq, inArray, isNull, ne, or } from 'drizzle-orm';
import { type Database, schema } from '../../../db/client.ts';
import type { Student } from '../../../db/schema/index.ts';
import type { Caller } from '../identity/tenant.ts';
import { type AsShown, ofTenant, referredBy } from '../rows.ts';

const { groups, students, subscriptions } = schema;

/** Students who were ever in one of the branch's groups, whichever branch their record has. */
const satIn = (db: Database, ctx: Caller, branchId: string) =>
  inArray(
    students.id,
    db
      .select({ id: subscriptions.studentId })
      .from(subscriptions)
      .innerJoin(groups, referredBy(ctx, groups, subscriptions.groupId))
      .where(and(ofTenant(ctx, subscriptions), eq(groups.branchId, branchId))),
  );

/**
 * `asShown` adds the students without a branch, who come from families' bookings and older imports and may belong to
 * any, and those who were ever in a group of this branch.
 */
export const ofBranch = (
  db: Database,
  ctx: Caller,
  branchId: string | null | undefined,
  { asShown }: AsShown,
) =>
  branchId
    ? or(
        eq(students.branchId, branchId),
        ...(asShown ? [isNull(students.branchId), satIn(db, ctx, branchId)] : []),
      )
    : undefined;

/** Like `ofBranch`, for students that are loaded already. Only reads the few from other branches from the database. */
export async function findOfBranch(
  db: Database,
  ctx: Caller,
  branchId: string | null | undefined,
  { asShown }: AsShown,
) {
  if (!branchId) return () => true;
  const guests = asShown
    ? await db
        .select({ id: students.id })
        .from(students)
        .where(and(ofTenant(ctx, students), ne(students.branchId, branchId), satIn(db, ctx, branchId)))
    : [];
  const ids = new Set(guests.map(({ id }) => id));
  return (student: Pick<Student, 'id' | 'branchId'>) =>
    student.branchId === branchId || (asShown && !student.branchId) || ids.has(student.id);
}
