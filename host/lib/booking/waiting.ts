import { and, asc, eq, lt } from 'drizzle-orm';
import { type Database, schema } from '../../../db/client.ts';
import { findSeated } from '../enrolment/second-seat.ts';
import type { Caller } from '../identity/tenant.ts';
import { ofTenant } from '../rows.ts';
import { findKnownStudents } from '../students/same-child.ts';
import { type Applicant, asStudent, isWaiting } from './requests.ts';

const { bookingRequests: requests } = schema;

/** The families that wait for a seat in the group, the first to ask first. */
export async function findWaiting(db: Database, ctx: Caller, groupId: string) {
  return leaveOutSeated(db, ctx, groupId, await readPending(db, ctx, groupId));
}

/** Some of them may need no seat: see `leaveOutSeated`, which takes longer. */
export const readPending = (db: Database, ctx: Caller, groupId: string, before?: Date) =>
  db
    .select({
      studentName: requests.studentName,
      studentPhone: requests.studentPhone,
      parentPhone: requests.parentPhone,
      studentGrade: requests.studentGrade,
      studentGender: requests.studentGender,
    })
    .from(requests)
    .where(
      and(
        ofTenant(ctx, requests),
        isWaiting,
        eq(requests.requestedGroupId, groupId),
        before && lt(requests.createdAt, before),
      ),
    )
    .orderBy(asc(requests.createdAt));

/** Many families ask again, or for another day, though their child sits in the group or in another of its subject. */
export async function leaveOutSeated(db: Database, ctx: Caller, groupId: string, pending: Applicant[]) {
  if (!pending.length) return []; // as for most groups, whose form waits for this
  const children = await findKnownStudents(db, ctx, pending.map(asStudent));
  const records = children.map(({ known }) => known.map(({ id }) => id));
  const seated = await findSeated(db, ctx, groupId, records.flat());
  return pending.filter((_, i) => !records[i]?.some(id => seated.has(id)));
}
