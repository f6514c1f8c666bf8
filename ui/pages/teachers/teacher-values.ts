import { isValidPhone, normalizePhone } from '../../../common/phone.ts';
import type { TextKey } from '../../../common/texts.ts';
import type { Teacher } from '../../../db/schema/index.ts';

export type TeacherValues = ReturnType<typeof valuesOf>;

export const valuesOf = (teacher?: Teacher) => ({
  name: teacher?.name ?? '',
  email: teacher?.email ?? '',
  phone: teacher?.phone ?? '',
  title: teacher?.title ?? 'Dr.',
  academicTitle: teacher?.academicTitle ?? '',
  gender: teacher?.gender ?? 'male',
  specialization: teacher?.specialization ?? '',
  commissionType: teacher?.commissionType ?? 'none',
  commission: Number(teacher?.commission ?? 0) as number | null,
  active: teacher?.active ?? true,
  /** Held until the teacher is saved: a new one has no id to store it under before. */
  photo: undefined as File | undefined,
});

export function validateTeacherForm(values: TeacherValues): (TextKey | false)[] {
  const { name, email, phone, specialization, commissionType } = values;
  const commission = values.commission ?? 0;
  return [
    !name.trim() && 'teachers.validation.name_required',
    !email.trim() && 'teachers.validation.email_required',
    !phone.trim() && 'teachers.validation.phone_required',
    !isValidPhone(phone) && 'common.err_phone_invalid',
    !specialization.trim() && 'teachers.validation.specialty_required',
    commissionType === 'percent' &&
      (commission < 0 || commission > 100) &&
      'teachers.validation.commission_range',
    commissionType === 'fixed_per_lesson' &&
      commission < 0 &&
      'teachers.validation.commission_fixed_negative',
  ];
}

/** What both the full form and the profile's save. */
export const basicsOf = (values: TeacherValues) => ({
  name: values.name.trim(),
  email: values.email.trim(),
  phone: normalizePhone(values.phone) ?? values.phone.trim(),
  title: values.title,
  gender: values.gender,
  specialization: values.specialization.trim(),
  commission: values.commission ?? 0,
  active: values.active,
});
