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

/** Families' bookings and older imports name no branch: such a student may be any branch's. */
export const ofBranch =
  (branchId: string | null | undefined, { strays }: WithStrays) =>
  (student: Pick<Student, 'branchId'>) =>
    !branchId || student.branchId === branchId || (strays && !student.branchId);
