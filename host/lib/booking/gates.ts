import { and, eq, gt, gte, inArray, or, sql } from 'drizzle-orm';
import { now } from '../../../common/clock.ts';
import { today } from '../../../common/day.ts';
import { normalizeEmail } from '../../../common/email.ts';
import { type Database, schema } from '../../../db/client.ts';
import type { Group } from '../../../db/schema/index.ts';
import { readSettings } from '../centre-settings.ts';
import { codedError } from '../reasons.ts';
import { ofTenant, referredBy } from '../rows.ts';
import { endingOf, findKnownStudent, isSameChild } from '../students/same-child.ts';
import { hasEnded, isStillEnrolled, readEnrolments } from './outcome.ts';
import { type Applicant, asStudent, type RequestRow, selectRequests } from './requests.ts';

/* What a stranger's submission must pass before anything of it is stored. */

const { bookingOtps: otps, bookingRequests: requests, groups, semesters, subscriptions } = schema;
const REQUESTS_PER_HOUR = 3;

/** Settings that can't be read fail the submission: they must not open the gate. */
export const isBookingOtpRequired = async (db: Database, tenantId: string) =>
  Boolean((await readSettings(db, tenantId)).bookingEmailOtpRequired);

/** Answers the address that the token proves. Of two submissions with one token, one gets it. */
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

/** Too many requests from one phone, and a second one for the same subject. */
export async function refuseRepeats(db: Database, wish: Wish) {
  const [recent, from] = await Promise.all([countRecentRequests(db, wish), readFirstDay(db, wish)]);
  if (recent >= REQUESTS_PER_HOUR) {
    throw codedError(
      'RATE_LIMIT_EXCEEDED',
      'Too many requests from this number. Please try again in an hour.',
    );
  }

  const subjectId = wish.studentName?.trim() && wish.subjectId;
  if (!subjectId) return;
  const [earlier, [enrolled]] = await Promise.all([
    findRequests(db, wish, subjectId, from),
    findEnrolments(db, wish, subjectId, from),
  ]);
  const approved = earlier.find(({ status }) => status === 'approved');
  if (approved) throw alreadyEnrolled('You are', enrolled?.group ?? approved.group, wish);
  if (earlier.some(({ status }) => status === 'pending')) {
    throw codedError('BOOKING_REQUEST_PENDING', 'You already have a request for this subject under review.');
  }
  if (enrolled) throw alreadyEnrolled('This student is', enrolled.group, wish);
}

/** Families book the next term while the old one runs: only a seat that lasts until then is in the way. */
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

/** By the database's clock, which stamped the rows. */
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

/** Those that wait for a decision, and the approved ones that still hold a seat. */
async function findRequests(db: Database, wish: Wish, subjectId: string, from: string) {
  const endings = [wish.parentPhone, wish.studentPhone].filter(phone => phone?.trim()).map(endingOf);
  const sharesPhone = or(
    inArray(endingOf(requests.parentPhone), endings),
    inArray(endingOf(requests.studentPhone), endings),
  );
  const isOpen = inArray(requests.status, ['pending', 'approved']);
  const found = await selectRequests(db, null).where(
    and(ofTenant(null, requests), eq(requests.subjectId, subjectId), isOpen, sharesPhone),
  );
  const ofChild = found.filter(request => isSameChild(asStudent(request), asStudent(wish)));
  const inTheWay = await Promise.all(ofChild.map(request => isInTheWay(db, request, wish, from)));
  return ofChild.filter((_, i) => inTheWay[i]);
}

async function isInTheWay(db: Database, request: RequestRow, wish: Wish, from: string) {
  if (request.status !== 'approved') return true;
  if (!request.requestedGroupId) return !wish.requestedGroupId; // it enrolled nobody, or its group is deleted
  return isStillEnrolled(db, null, request, from);
}

async function findEnrolments(db: Database, applicant: Applicant, subjectId: string, from: string) {
  const { known } = await findKnownStudent(db, null, asStudent(applicant));
  if (!known.length) return [];
  const ids = known.map(({ id }) => id);
  const isHis = and(inArray(subscriptions.studentId, ids), eq(subscriptions.status, 'active'));
  const enrolments = await readEnrolments(db, null, and(isHis, eq(groups.subjectId, subjectId)));
  return enrolments.filter(enrolment => !hasEnded(enrolment, from));
}

function alreadyEnrolled(who: string, group: Pick<Group, 'id' | 'name'> | null, wish: Wish) {
  const groupName = group?.name ?? null;
  const sameGroup = (group?.id ?? null) === wish.requestedGroupId;
  const place = sameGroup
    ? `group${groupName ? ` (${groupName})` : ''}`
    : `subject${groupName ? ` in group "${groupName}"` : ''}`;
  return codedError(
    sameGroup ? 'STUDENT_ALREADY_ENROLLED_IN_GROUP' : 'STUDENT_ALREADY_ENROLLED_IN_SUBJECT',
    `${who} already enrolled in this ${place}.`,
    { groupName, sameGroup },
  );
}
