import type { CenterSettings } from '../../../common/centre-settings.ts';
import { EMAIL_RE } from '../../../common/email.ts';
import { textOrNull } from '../../../common/input.ts';
import { digitsOnly, isValidPhone, normalizePhone } from '../../../common/phone.ts';
import type { Student } from '../../../db/schema/index.ts';
import type { Translate } from '../../shell/contexts/language.tsx';
import type { Message } from '../../shell/data/errors.ts';

/* What the student form holds, what it refuses, and what it sends. */

export type StudentValues = ReturnType<typeof valuesOf>;
export type StudentRecord = ReturnType<typeof recordOf>;
type PhoneLimits = Pick<CenterSettings, 'phoneMinLength' | 'phoneMaxLength'>;

export const valuesOf = (student?: Student) => ({
  fullName: student?.fullName ?? '',
  phone: student?.phone ?? '',
  parentPhone: student?.parentPhone ?? '',
  email: student?.email ?? '',
  grade: student?.grade ?? '',
  faculty: student?.faculty ?? '',
  academicYear: student?.academicYear ?? '',
  notes: student?.notes ?? '',
  parentNotes: student?.parentNotes ?? '',
});

export function faultsOf(values: StudentValues, limits: PhoneLimits, t: Translate) {
  const email = values.email.trim();
  return {
    fullName: !values.fullName.trim() && ('students.validation.name_required' as const),
    phone: phoneFault(values.phone, t('students.validation.label_student_phone'), limits),
    parentPhone: phoneFault(values.parentPhone, t('students.validation.label_parent_phone'), limits),
    email: email !== '' && !EMAIL_RE.test(email) && ('students.validation.email_invalid' as const),
  };
}

/** The centre's limits count the country code too. */
function phoneFault(phone: string, label: string, limits: PhoneLimits): Message | false {
  const { phoneMinLength: min, phoneMaxLength: max } = limits;
  if (!phone.trim()) return false;
  if (!isValidPhone(phone)) return { key: 'common.err_phone_invalid_for', params: { label } };
  const { length } = digitsOnly(phone);
  if (length < min) return { key: 'students.validation.phone_min', params: { label, min } };
  return length > max && { key: 'students.validation.phone_max', params: { label, max } };
}

/** Without the gender, which the form doesn't ask for: an edit leaves it as it is. */
export const recordOf = (values: StudentValues) => ({
  fullName: values.fullName.trim(),
  phone: normalizePhone(values.phone),
  parentPhone: normalizePhone(values.parentPhone),
  email: textOrNull(values.email),
  grade: values.grade || null,
  faculty: textOrNull(values.faculty),
  academicYear: textOrNull(values.academicYear),
  notes: textOrNull(values.notes),
  parentNotes: textOrNull(values.parentNotes),
});
