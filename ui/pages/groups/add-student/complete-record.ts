import { isPlaceholderEmail } from '../../../../common/email.ts';
import { firstNames } from '../../../../common/names.ts';
import { formatPhoneInternational, missingPhones, numbersOf } from '../../../../common/phone.ts';
import type { Student } from '../../../../db/schema/index.ts';
import type { StudentInput } from '../../../../host/handlers/students.ts';
import { api } from '../../../shell/data/api.ts';
import { listNames } from '../../../shell/display/format.ts';

/**
 * Stores the typed phones and address that a known student's record lacks. Only if the first name is the same: his sister
 * is listed too, since both have their mother's phone.
 */
export async function completeRecord(student: Student, typed: Partial<StudentInput>) {
  if (firstNames(student.fullName, 1) !== firstNames(typed.fullName ?? '', 1)) return student;
  const missing = {
    ...missingPhones(student, typed),
    ...(typed.email && isPlaceholderEmail(student.email) && { email: typed.email }),
  };
  if (Object.keys(missing).length === 0) return student;
  // Refused if he is there twice and both records would be equal. He gets his seat all the same.
  return api.students.update(student.id, missing).catch(() => student);
}

/** Names the typed numbers that the student's record hasn't taken. */
export function tellLeftOut(student: Student, typed: Partial<StudentInput>) {
  const stored = numbersOf(student);
  const left = new Set(numbersOf(typed).filter(number => !stored.includes(number)));
  const numbers = listNames(Array.from(left, number => formatPhoneInternational(number)));
  return numbers ? [{ key: 'groups.add_student.not_stored', params: { numbers } } as const] : [];
}
