import { and, desc, eq, isNull, sql } from 'drizzle-orm';
import { now } from '../../common/clock.ts';
import { isEmail, normalizeEmail } from '../../common/email.ts';
import { type Database, getDb, schema } from '../../db/client.ts';
import { generateOtpCode, generateVerifiedToken, hashOtpCode } from '../lib/booking/tokens.ts';
import { requireTenant } from '../lib/identity/tenant.ts';
import { OTP_VALID_MINUTES, sendOtpEmail } from '../lib/mail/booking-otp.ts';
import { loadCenterName } from '../lib/notifications/audience.ts';
import { codedError, refused } from '../lib/reasons.ts';
import { register } from '../lib/registry.ts';
import { takeTurn } from '../lib/turns.ts';

const { bookingOtps: otps } = schema;
const VERIFIED_TOKEN_VALID_MINUTES = 30;
const MAX_VERIFY_ATTEMPTS = 5;
const MIN_RESEND_SECONDS = 60;

const inMinutes = (minutes: number) => new Date(+now() + minutes * 60_000);

export const bookingOtpOperations = {
  async request({ email: typed, locale }: { email: string; locale?: string }) {
    const tenantId = requireTenant();
    const email = normalizeEmail(typed);
    if (!isEmail(email)) throw codedError('INVALID_EMAIL', 'A valid email is required');

    const code = generateOtpCode();
    const issued = { id: crypto.randomUUID(), tenantId, email, expiresAt: inMinutes(OTP_VALID_MINUTES) };
    await getDb().transaction(async db => {
      await refuseEarlyResend(db, tenantId, email);
      await db.insert(otps).values({ ...issued, codeHash: hashOtpCode(code) });
    });

    try {
      await sendOtpEmail({ to: email, code, locale, centerName: await loadCenterName(getDb(), tenantId) });
    } catch (error) {
      console.error('[bookingOtp.request] sending failed:', (error as Error).message);
      throw codedError(
        'OTP_SEND_FAILED',
        'Could not send the verification email. Please contact the center.',
      );
    }
    const expiresAt = issued.expiresAt.toISOString();
    return { otpId: issued.id, expiresAt, resendAfterSeconds: MIN_RESEND_SECONDS };
  },

  async verify({ otpId, code: typed }: { otpId: string; code: string }) {
    const tenantId = requireTenant();
    if (!otpId) throw refused('invalid_value', 'otpId is required');
    const code = String(typed ?? '').trim();
    if (!code) throw codedError('OTP_CODE_REQUIRED', 'Code is required');

    const triedAt = now();
    const otp = await attempt(getDb(), tenantId, otpId, code, triedAt);
    const { verifiedToken, email, expiresAt } = otp;
    if (verifiedToken) return { verifiedToken, email, validUntil: expiresAt.toISOString() };
    if (expiresAt < triedAt) throw codedError('OTP_EXPIRED', 'Code expired — request a new one');
    if (otp.consumedAt)
      throw codedError('OTP_TOO_MANY_ATTEMPTS', 'Too many wrong attempts — request a new code');
    throw codedError('INVALID_OTP_CODE', 'Wrong code', {
      attemptsLeft: MAX_VERIFY_ATTEMPTS - otp.attemptsCount,
    });
  },
};

export function registerBookingOtpHandlers() {
  register('bookingOtp', bookingOtpOperations, ['request', 'verify']);
}

/** One request at a time: several at once would get a code each, and five guesses for each code. */
async function refuseEarlyResend(transaction: Database, tenantId: string, email: string) {
  await takeTurn(transaction, tenantId, 'booking_otp');
  const [last] = await transaction
    .select({ age: sql`extract(epoch from clock_timestamp() - ${otps.createdAt})`.mapWith(Number) })
    .from(otps)
    .where(and(eq(otps.tenantId, tenantId), eq(otps.email, email), isNull(otps.consumedAt)))
    .orderBy(desc(otps.createdAt))
    .limit(1);
  const waitSec = last ? MIN_RESEND_SECONDS - Math.floor(last.age) : 0;
  if (waitSec > 0) {
    throw codedError('OTP_RATE_LIMITED', `Please wait ${waitSec}s before requesting another code`, {
      waitSec,
    });
  }
}

/** Checks and counts a guess in one statement, so that several at once can't exceed the limit. */
async function attempt(db: Database, tenantId: string, otpId: string, code: string, triedAt: Date) {
  const session = and(eq(otps.id, otpId), eq(otps.tenantId, tenantId));
  const isRight = sql`${otps.expiresAt} >= ${triedAt} and ${otps.codeHash} = ${hashOtpCode(code)}`;
  const isWrong = sql`${otps.expiresAt} >= ${triedAt} and not (${isRight})`;
  const attemptsCount = sql`${otps.attemptsCount} + (${isWrong})::int`;
  const validUntil = inMinutes(VERIFIED_TOKEN_VALID_MINUTES);

  const [otp] = await db
    .update(otps)
    .set({
      attemptsCount,
      consumedAt: sql`case when not (${isWrong}) or ${attemptsCount} >= ${MAX_VERIFY_ATTEMPTS}
        then ${triedAt}::timestamptz end`,
      verifiedToken: sql`case when ${isRight} then ${generateVerifiedToken()} end`,
      expiresAt: sql`case when ${isRight} then ${validUntil} else ${otps.expiresAt} end`,
    })
    .where(and(session, isNull(otps.consumedAt)))
    .returning();
  if (otp) return otp;
  throw (await db.$count(otps, session))
    ? codedError('OTP_CONSUMED', 'This code is no longer valid — request a new one')
    : codedError('OTP_NOT_FOUND', 'Verification session not found');
}
