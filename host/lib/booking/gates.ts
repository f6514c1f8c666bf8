import { and, eq, gt, gte, inArray, isNull, or, sql } from 'drizzle-orm';
import { now } from '../../../common/clock.ts';
import { today } from '../../../common/day.ts';
import { normalizeEmail } from '../../../common/email.ts';
import { type Database, schema } from '../../../db/client.ts';
import type { Student } from '../../../db/schema/index.ts';
import { readSettings } from '../centre-settings.ts';
import { activeEnrolments, runningGroups } from '../enrolment/seats.ts';
import { codedError } from '../reasons.ts';
import { ofTenant, referredBy } from '../rows.ts';
import { endingOf, findKnownStudent, isSameChild } from '../students/same-child.ts';
import { type Applicant, asStudent, type RequestRow, selectRequests } from './requests.ts';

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
  const from = await readFirstDay(db, wish);
  const [earlier, { known }] = await Promise.all([
    findRequests(db, wish, subjectId, from),
    findKnownStudent(db, null, asStudent(wish)),
  ]);
  const group = await findGroupOf(db, { known, earlier, subjectId, from });
  // An approved request alone refuses nobody: the child may have left the group since.
  if (group && earlier.some(({ status }) => status === 'approved')) {
    throw alreadyEnrolled('You are', group, wish);
  }
  if (earlier.some(({ status }) => status === 'pending')) {
    throw codedError('BOOKING_REQUEST_PENDING', 'You already have a request for this subject under review.');
  }
  if (group) throw alreadyEnrolled('This student is', group, wish);
}

/** The first day of the requested term, or today if it has begun. */
async function readFirstDay(db: Database, { requestedGroupId }: Wish) {
  const [term] = requestedGroupId
    ? await db
        .select({ firstDay: semesters.startDate })
        .from(groups)
        .innerJoin(semesters, referredBy(null, semesters, groups.semesterId))
        .where(and(ofTenant(null, groups), eq(groups.id, requestedGroupId)))
    : [];
  const day = today();
  return term && term.firstDay > day ? term.firstDay : day;
}

/** Uses the database's clock, since `createdAt` comes from it. */
function countRecentRequests(db: Database, { studentPhone, parentPhone }: Applicant) {
  const phones = [studentPhone, parentPhone].filter(Boolean) as string[];
  return db.$count(
    requests,
    and(
      ofTenant(null, requests),
      gt(requests.createdAt, sql`now() - interval '1 hour'`),
      or(inArray(requests.studentPhone, phones), inArray(requests.parentPhone, phones)),
    ),
  );
}

/** Whether the group's term, if it has one, isn't over by that day. */
const lastsUntil = (day: string) => or(isNull(semesters.endDate), gte(semesters.endDate, day));

/**
 * The child's requests for the subject that are pending or approved. Those that were never paid can stay pending for
 * ever, and only count until the requested term begins.
 */
async function findRequests(db: Database, wish: Wish, subjectId: string, from: string) {
  const endings = [wish.parentPhone, wish.studentPhone].filter(phone => phone?.trim()).map(endingOf);
  const sharesPhone = or(
    inArray(endingOf(requests.parentPhone), endings),
    inArray(endingOf(requests.studentPhone), endings),
  );
  const isPending = and(eq(requests.status, 'pending'), lastsUntil(from));
  const isOpen = and(or(eq(requests.status, 'approved'), isPending), eq(requests.subjectId, subjectId));
  const found = await selectRequests(db, null)
    .leftJoin(semesters, referredBy(null, semesters, groups.semesterId))
    .where(and(ofTenant(null, requests), isOpen, sharesPhone));
  return found.filter(request => isSameChild(asStudent(request), asStudent(wish)));
}

interface Search {
  known: Student[];
  earlier: RequestRow[];
  subjectId: string;
  /** The first day of the requested term. */
  from: string;
}

/** The group in which the child has the subject already, unless it ends before the requested term begins. */
async function findGroupOf(db: Database, { known, earlier, subjectId, from }: Search) {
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
    .leftJoin(semesters, referredBy(null, semesters, groups.semesterId))
    .where(
      and(
        activeEnrolments(null),
        or(inArray(studentId, idsOf(known)), inArray(studentId, approved)),
        eq(groups.subjectId, subjectId),
        runningGroups(db, null),
        lastsUntil(from),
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
