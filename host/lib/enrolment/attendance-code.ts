import { randomBytes } from 'node:crypto';
import { and, eq } from 'drizzle-orm';
import { type Database, schema } from '../../../db/client.ts';

const { subscriptions } = schema;

/** Without I, O, 0 and 1, which look alike. */
export const ALPHABET = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789';
export const CODE_LENGTH = 6;
export const MAX_GENERATION_ATTEMPTS = 20;

/** All characters are equally likely, since 256 is a multiple of 32. */
export const generateAttendanceCodeRaw = () =>
  Array.from(randomBytes(CODE_LENGTH), byte => ALPHABET[byte % ALPHABET.length]).join('');

/** Cancelled enrolments keep their codes. */
export async function generateUniqueAttendanceCode(db: Database, tenantId: string) {
  for (let attempt = 0; attempt < MAX_GENERATION_ATTEMPTS; attempt++) {
    const code = generateAttendanceCodeRaw();
    const holders = and(eq(subscriptions.tenantId, tenantId), eq(subscriptions.attendanceCode, code));
    if (!(await db.$count(subscriptions, holders))) return code;
  }
  throw new Error(`Failed to generate a unique attendance code after ${MAX_GENERATION_ATTEMPTS} attempts`);
}
