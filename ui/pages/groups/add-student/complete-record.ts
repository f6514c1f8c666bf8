import { isPlaceholderEmail } from '../../../../common/email.ts';
import { missingPhones, numbersOf } from '../../../../common/phone.ts';
import type { Student } from '../../../../db/schema/index.ts';
import type { StudentInput } from '../../../../host/handlers/students.ts';
import { api } from '../../../shell/data/api.ts';

/** Stores the typed numbers and address that a known student's record lacks. Returns the numbers that it hasn't taken. */
export async function completeRecord(student: Student, typed: StudentInput) {
  const missing = {
    ...missingPhones(student, typed),
    ...(typed.email && isPlaceholderEmail(student.email) && { email: typed.email }),
  };
  const isComplete = Object.keys(missing).length === 0;
  // Refused if he is there twice and both records would be equal. He gets his seat all the same.
  const stored = isComplete ? student : await api.students.update(student.id, missing).catch(() => student);
  const known = numbersOf(stored);
  return [...new Set(numbersOf(typed))].filter(number => !known.includes(number));
}
