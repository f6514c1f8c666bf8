import { and, eq, gt, gte, inArray, or, sql } from 'drizzle-orm';
import { now } from '../../../common/clock.ts';
import { normalizeEmail } from '../../../common/email.ts';
import { type Database, schema } from '../../../db/client.ts';
import { readSettings } from '../centre-settings.ts';
import { codedError } from '../handlers.ts';
import { ofTenant, referredBy } from '../rows.ts';
import { sameIdentity } from '../students/match.ts';
import { type Applicant, asStudent, type RequestRow } from './requests.ts';

/* What a stranger's submission must pass before anything of it is stored. */

const { bookingOtps: otps, bookingRequests: requests, groups, students, subscriptions } = schema;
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
  const subjectId = wish.studentName && wish.subjectId;
  const [recent, earlier, [enrolled]] = await Promise.all([
    countRecentRequests(db, wish),
    subjectId ? findRequests(db, wish, subjectId) : [],
    subjectId ? findEnrolments(db, wish, subjectId) : [],
  ]);

  if (recent >= REQUESTS_PER_HOUR) {
    throw codedError(
      'RATE_LIMIT_EXCEEDED',
      'Too many requests from this number. Please try again in an hour.',
    );
  }
  const approved = earlier.find(({ status }) => status === 'approved');
  if (approved) throw alreadyEnrolled('You are', approved, wish);
  if (earlier.some(({ status }) => status === 'pending')) {
    throw codedError('BOOKING_REQUEST_PENDING', 'You already have a request for this subject under review.');
  }
  if (enrolled) throw alreadyEnrolled('This student is', enrolled, wish);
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

function findRequests(db: Database, applicant: Applicant, subjectId: string) {
  const { studentName: fullName, studentPhone: phone, parentPhone } = requests;
  const isOfChild = sameIdentity({ fullName, phone, parentPhone }, asStudent(applicant));
  return db
    .select({ status: requests.status, groupId: requests.requestedGroupId, groupName: groups.name })
    .from(requests)
    .leftJoin(groups, referredBy(null, groups, requests.requestedGroupId))
    .where(and(ofTenant(null, requests), eq(requests.subjectId, subjectId), isOfChild));
}

const findEnrolments = (db: Database, applicant: Applicant, subjectId: string) =>
  db
    .select({ groupId: groups.id, groupName: groups.name })
    .from(subscriptions)
    .innerJoin(students, referredBy(null, students, subscriptions.studentId))
    .innerJoin(groups, referredBy(null, groups, subscriptions.groupId))
    .where(
      and(
        ofTenant(null, subscriptions),
        eq(subscriptions.status, 'active'),
        eq(groups.subjectId, subjectId),
        sameIdentity(students, asStudent(applicant)),
      ),
    );

function alreadyEnrolled(who: string, found: Record<'groupId' | 'groupName', string | null>, wish: Wish) {
  const { groupId, groupName } = found;
  const sameGroup = groupId === wish.requestedGroupId;
  const [code, place] = sameGroup
    ? ['STUDENT_ALREADY_ENROLLED_IN_GROUP', `group${groupName ? ` (${groupName})` : ''}`]
    : ['STUDENT_ALREADY_ENROLLED_IN_SUBJECT', `subject${groupName ? ` in group "${groupName}"` : ''}`];
  return codedError(code, `${who} already enrolled in this ${place}.`, { groupName, sameGroup });
}
