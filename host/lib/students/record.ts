import { withoutUnseen } from '../../../common/input.ts';
import { normalizePhone } from '../../../common/phone.ts';
import { type Database, StatementError, schema } from '../../../db/client.ts';
import type { Student } from '../../../db/schema/index.ts';
import { codedError } from '../reasons.ts';

/* For every way in which students are stored: at the desk, by an import and by a family's booking. */

const { students } = schema;

/** Phones are stored as typed, and in a second column normalised for comparisons. Names can come from a PDF. */
export const asStored = <T extends Partial<Pick<Student, 'fullName' | 'phone' | 'parentPhone'>>>(
  values: T,
) => ({
  ...values,
  ...(typeof values.fullName === 'string' && { fullName: withoutUnseen(values.fullName) }),
  ...(values.phone !== undefined && { phoneNormalized: normalizePhone(values.phone) }),
  ...(values.parentPhone !== undefined && { parentPhoneNormalized: normalizePhone(values.parentPhone) }),
});

export function rethrowFriendly(error: unknown): never {
  if (error instanceof StatementError && error.constraint === 'uniq_students_identity_per_tenant') {
    throw codedError(
      'STUDENT_IDENTITY_TAKEN',
      'A student with the same name and phone numbers already exists.',
    );
  }
  throw error;
}

export async function insertStudent(db: Database, values: typeof students.$inferInsert) {
  const [student] = await db.insert(students).values(asStored(values)).returning().catch(rethrowFriendly);
  return student as Student;
}
