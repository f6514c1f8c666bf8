import { and, eq, inArray, isNotNull, isNull, not, or, type SQL } from 'drizzle-orm';
import { type Database, schema } from '../../../db/client.ts';
import type { Student } from '../../../db/schema/index.ts';
import type { Caller } from '../identity/tenant.ts';
import { type AsShown, inUse, ofTenant } from '../rows.ts';

/* Whom the screens list. */

const { groups, students, subscriptions } = schema;

/** Parked with the centre's other wording, but a booking has recognised him since: he sits in a group of today's. */
export function parkedButSeated(db: Database, ctx: Caller) {
  const seated = db
    .select({ id: subscriptions.studentId })
    .from(subscriptions)
    .innerJoin(groups, and(inUse(ctx, groups), eq(groups.id, subscriptions.groupId)))
    .where(and(ofTenant(ctx, subscriptions), eq(subscriptions.status, 'active')));
  return and(
    ofTenant(ctx, students),
    isNotNull(students.archivedForVerticalSwitchAt),
    inArray(students.id, seated),
  );
}

export const shown = (db: Database, ctx: Caller) => or(inUse(ctx, students), parkedButSeated(db, ctx)) as SQL;

/** The ids of those who went with the centre's other wording, so that no list shows them. */
export async function findHidden(db: Database, ctx: Caller, among: Student[]) {
  const parked = among.filter(student => student.archivedForVerticalSwitchAt).map(({ id }) => id);
  if (!parked.length) return new Set<string>();
  const hidden = await db
    .select({ id: students.id })
    .from(students)
    .where(and(inArray(students.id, parked), not(shown(db, ctx))));
  return new Set(hidden.map(({ id }) => id));
}

/** Families' bookings and older imports name no branch: such a student may be any branch's. */
export const ofBranch =
  (branchId: string | null | undefined, { asShown }: AsShown) =>
  (student: Pick<Student, 'branchId'>) =>
    !branchId || student.branchId === branchId || (asShown && !student.branchId);

/** The same, asked of the database. */
export const storedForBranch = (branchId: string | null | undefined, { asShown }: AsShown) =>
  branchId ? or(eq(students.branchId, branchId), asShown ? isNull(students.branchId) : undefined) : undefined;
