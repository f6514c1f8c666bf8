import { randomBytes } from 'node:crypto';
import { and, eq } from 'drizzle-orm';
import { type Database, schema } from '../../../db/client.ts';

const { subscriptions } = schema;

/** Without I, O, 0 and 1, which students would mistake for each other. */
export const ALPHABET = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789';
export const CODE_LENGTH = 6;
export const MAX_GENERATION_ATTEMPTS = 20;

/** Every symbol is equally likely, because 256 is a multiple of the alphabet's 32. */
export const generateAttendanceCodeRaw = () =>
  Array.from(randomBytes(CODE_LENGTH), byte => ALPHABET[byte % ALPHABET.length]).join('');

/** A code that none of the centre's enrolments holds, cancelled ones included. */
export async function generateUniqueAttendanceCode(db: Database, tenantId: string) {
  for (let attempt = 0; attempt < MAX_GENERATION_ATTEMPTS; attempt++) {
    const code = generateAttendanceCodeRaw();
    const holders = and(eq(subscriptions.tenantId, tenantId), eq(subscriptions.attendanceCode, code));
    if (!(await db.$count(subscriptions, holders))) return code;
  }
  throw new Error(`Failed to generate a unique attendance code after ${MAX_GENERATION_ATTEMPTS} attempts`);
}
