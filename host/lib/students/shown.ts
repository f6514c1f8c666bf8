import { and, eq, inArray, isNotNull, isNull, or } from 'drizzle-orm';
import { type Database, schema } from '../../../db/client.ts';
import type { Student } from '../../../db/schema/index.ts';
import type { Caller } from '../identity/tenant.ts';
import { ofTenant, referredBy } from '../rows.ts';

/* Whom the screens list. */

const { groups, students, subscriptions } = schema;

/** What a list may also be asked for: students who belong on it although their rows say otherwise. */
export interface WithStrays {
  strays?: boolean;
}

export const unparked = isNull(students.archivedForVerticalSwitchAt);

/** Parked with the centre's other wording, but a booking has recognised him since: he sits in a group of today's. */
export function parkedButSeated(db: Database, ctx: Caller) {
  const seated = db
    .select({ id: subscriptions.studentId })
    .from(subscriptions)
    .innerJoin(groups, referredBy(ctx, groups, subscriptions.groupId))
    .where(
      and(
        ofTenant(ctx, subscriptions),
        eq(subscriptions.status, 'active'),
        isNull(groups.archivedForVerticalSwitchAt),
      ),
    );
  return and(isNotNull(students.archivedForVerticalSwitchAt), inArray(students.id, seated));
}

export const shown = (db: Database, ctx: Caller, { strays }: WithStrays = {}) =>
  strays ? or(unparked, parkedButSeated(db, ctx)) : unparked;

/** The ids of those who went with the centre's other wording, so that no list shows them. */
export async function findHidden(db: Database, ctx: Caller, among: Student[]) {
  const parked = among.filter(student => student.archivedForVerticalSwitchAt).map(({ id }) => id);
  if (!parked.length) return new Set<string>();
  const listed = await db
    .select({ id: students.id })
    .from(students)
    .where(and(inArray(students.id, parked), parkedButSeated(db, ctx)));
  return new Set(parked).difference(new Set(listed.map(({ id }) => id)));
}

/** Families' bookings and older imports name no branch: such a student may be any branch's. */
export const ofBranch =
  (branchId: string | null | undefined, { strays }: WithStrays) =>
  (student: Pick<Student, 'branchId'>) =>
    !branchId || student.branchId === branchId || (strays && !student.branchId);

/** The same, asked of the database. */
export const storedForBranch = (branchId: string | null | undefined, { strays }: WithStrays) =>
  branchId ? or(eq(students.branchId, branchId), strays ? isNull(students.branchId) : undefined) : undefined;
