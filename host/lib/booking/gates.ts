import { and, eq, gt, gte, inArray, isNull, or, sql } from 'drizzle-orm';
import { now } from '../../../common/clock.ts';
import { normalizeEmail } from '../../../common/email.ts';
import { isRealPhone } from '../../../common/phone.ts';
import { isRival } from '../../../common/second-seat.ts';
import { type Database, schema } from '../../../db/client.ts';
import type { Student } from '../../../db/schema/index.ts';
import { readSettings } from '../centre-settings.ts';
import { activeEnrolments, runningGroups } from '../enrolment/seats.ts';
import { codedError } from '../reasons.ts';
import { ofTenant, referredBy } from '../rows.ts';
import { endingOf, findKnownStudents, isSameChild } from '../students/same-child.ts';
import { type Applicant, asStudent, isWaiting, type RequestRow, selectRequests } from './requests.ts';

/* Checks a booking from the public form before it is stored. */

const { bookingOtps: otps, bookingRequests: requests, groups, semesters, subscriptions } = schema;
const REQUESTS_PER_HOUR = 3;

/** Throws if the settings can't be read: the check must not be skipped then. */
export const isBookingOtpRequired = async (db: Database, tenantId: string) =>
  Boolean((await readSettings(db, tenantId)).bookingEmailOtpRequired);

/** Returns the verified address. A token works once, even if two bookings use it at the same moment. */
export async function spendVerifiedToken(db: Database, token: unknown, claimedEmail: unknown) {
  if (!token) throw codedError('OTP_REQUIRED', 'Email verification is required');
  const email = normalizeEmail(claimedEmail);
  const spentAt = now();
  const withToken = and(ofTenant(null, otps), eq(otps.verifiedToken, String(token)));

  const [spent] = await db
    .update(otps)
    .set({ verifiedToken: null })
    .where(and(withToken, gte(otps.expiresAt, spentAt), email ? eq(otps.email, email) : undefined))
    .returning({ email: otps.email });
  if (spent) return spent.email;

  const [refused] = await db.select({ expiresAt: otps.expiresAt }).from(otps).where(withToken);
  if (!refused) throw codedError('OTP_TOKEN_INVALID', 'Email verification token is invalid');
  throw refused.expiresAt < spentAt
    ? codedError('OTP_TOKEN_EXPIRED', 'Email verification expired — please verify again')
    : codedError('OTP_EMAIL_MISMATCH', 'Email does not match the verified address');
}

type Wish = Applicant & Pick<RequestRow, 'subjectId' | 'requestedGroupId'>;

/** Refuses too many requests from one phone, and a child who has the subject already or has asked for it. */
export async function refuseRepeats(db: Database, wish: Wish) {
  if ((await countRecentRequests(db, wish)) >= REQUESTS_PER_HOUR) {
    throw codedError(
      'RATE_LIMIT_EXCEEDED',
      'Too many requests from this number. Please try again in an hour.',
    );
  }

  const subjectId = wish.studentName?.trim() && wish.subjectId;
  if (!subjectId) return;
  const rivals = await findRivals(db, wish, subjectId);
  const [earlier, [recognized]] = await Promise.all([
    findRequests(db, wish, subjectId, rivals),
    // Without the slow search for namesakes: nobody is refused for a doubt.
    findKnownStudents(db, null, [asStudent(wish)]),
  ]);
  const known = recognized?.known ?? [];
  const group = await findGroupOf(db, { known, earlier, rivals });
  // An approved request alone refuses nobody: the child may have left the group since.
  if (group && earlier.some(({ status }) => status === 'approved')) {
    throw alreadyEnrolled('You are', group, wish);
  }
  if (earlier.some(({ status }) => status === 'pending')) {
    throw codedError('BOOKING_REQUEST_PENDING', 'You already have a request for this subject under review.');
  }
  if (group) throw alreadyEnrolled('This student is', group, wish);
}

/** The ids of the requested group and of those in which the child would have a second seat in the subject beside it. */
async function findRivals(db: Database, { requestedGroupId }: Wish, subjectId: string) {
  const { startDate, endDate } = semesters;
  const found = await db
    .select({ id: groups.id, subjectId: groups.subjectId, semester: { startDate, endDate } })
    .from(groups)
    .leftJoin(semesters, referredBy(null, semesters, groups.semesterId))
    .where(and(ofTenant(null, groups), eq(groups.subjectId, subjectId)));
  const requested = found.find(({ id }) => id === requestedGroupId) ?? { id: '', subjectId };
  return found.filter(group => isRival(requested, group)).map(({ id }) => id);
}

/** Uses the database's clock, since `createdAt` comes from it. */
function countRecentRequests(db: Database, { studentPhone, parentPhone }: Applicant) {
  // Strangers share 01000000000, and a school, if the centre asks for that where the phone was.
  const phones = [studentPhone, parentPhone].filter(isRealPhone);
  return db.$count(
    requests,
    and(
      ofTenant(null, requests),
      gt(requests.createdAt, sql`now() - interval '1 hour'`),
      or(inArray(requests.studentPhone, phones), inArray(requests.parentPhone, phones)),
    ),
  );
}

/**
 * The child's requests for the subject that are pending or approved. Those that were never paid can stay pending for
 * ever. They count for 60 days, and only if they are for one of the `rivals`, or for no group.
 */
async function findRequests(db: Database, wish: Wish, subjectId: string, rivals: string[]) {
  const endings = [wish.parentPhone, wish.studentPhone].filter(phone => phone?.trim()).map(endingOf);
  const sharesPhone = or(
    inArray(endingOf(requests.parentPhone), endings),
    inArray(endingOf(requests.studentPhone), endings),
  );
  const isRival = or(isNull(requests.requestedGroupId), inArray(requests.requestedGroupId, rivals));
  const isRecent = gt(requests.createdAt, sql`now() - interval '60 days'`);
  const isApproved = eq(requests.status, 'approved');
  const isOpen = and(or(isApproved, and(isWaiting, isRival, isRecent)), eq(requests.subjectId, subjectId));
  const found = await selectRequests(db, null).where(and(ofTenant(null, requests), isOpen, sharesPhone));
  return found.filter(request => isSameChild(asStudent(request), asStudent(wish)));
}

interface Search {
  known: Student[];
  earlier: RequestRow[];
  rivals: string[];
}

/** The one of the `rivals` in which the child sits. */
async function findGroupOf(db: Database, { known, earlier, rivals }: Search) {
  if (!known.length && !earlier.length) return;
  const { id, studentId } = subscriptions;
  const idsOf = (rows: { id: string }[]) => rows.map(row => row.id);
  // Staff can approve a request for a student who has other phones. His seat has the request's id.
  const approved = db
    .select({ studentId })
    .from(subscriptions)
    .where(and(ofTenant(null, subscriptions), inArray(id, idsOf(earlier))));
  const [group] = await db
    .select({ id: groups.id, name: groups.name })
    .from(subscriptions)
    .innerJoin(groups, referredBy(null, groups, subscriptions.groupId))
    .where(
      and(
        activeEnrolments(null),
        or(inArray(studentId, idsOf(known)), inArray(studentId, approved)),
        inArray(groups.id, rivals),
        runningGroups(db, null),
      ),
    );
  return group;
}

function alreadyEnrolled(who: string, { id, name: groupName }: { id: string; name: string }, wish: Wish) {
  const sameGroup = id === wish.requestedGroupId;
  const place = sameGroup
    ? `group${groupName ? ` (${groupName})` : ''}`
    : `subject${groupName ? ` in group "${groupName}"` : ''}`;
  return codedError(
    sameGroup ? 'STUDENT_ALREADY_ENROLLED_IN_GROUP' : 'STUDENT_ALREADY_ENROLLED_IN_SUBJECT',
    `${who} already enrolled in this ${place}.`,
    { groupName, sameGroup },
  );
}
