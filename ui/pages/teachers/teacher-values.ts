import { textOrNull } from '../../../common/input.ts';
import { isValidPhone, normalizePhone } from '../../../common/phone.ts';
import type { TextKey } from '../../../common/texts.ts';
import type { Teacher } from '../../../db/schema/index.ts';
import type { TeacherInput } from '../../../host/handlers/teachers.ts';
import type { FormState } from '../../shell/data/form.ts';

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
  /** Uploaded after saving, because a new teacher has no id before. */
  photo: undefined as File | undefined,
});

/** Imported teachers may lack these fields, and can be saved without them. */
export const isRequired = (field: 'email' | 'phone' | 'specialization', teacher?: Teacher) =>
  !teacher || Boolean(teacher[field]);

/** Which of the two fields says that days not paid yet are paid by the new terms too. */
export function changedPay({ values, base }: FormState<TeacherValues>) {
  if (base.commissionType === 'none') return;
  return (['commissionType', 'commission'] as const).find(field => values[field] !== base[field]);
}

export function validateTeacherForm(values: TeacherValues, teacher?: Teacher) {
  const { name, phone, commissionType } = values;
  const isMissing = (field: Parameters<typeof isRequired>[0]) =>
    !values[field].trim() && isRequired(field, teacher);
  const commission = values.commission ?? 0;
  return {
    name: !name.trim() && 'teachers.validation.name_required',
    email: isMissing('email') && 'teachers.validation.email_required',
    phone:
      (isMissing('phone') && 'teachers.validation.phone_required') ||
      (phone.trim() !== '' && !isValidPhone(phone) && 'common.err_phone_invalid'),
    specialization: isMissing('specialization') && 'teachers.validation.specialty_required',
    commission:
      (commissionType === 'percent' &&
        (commission < 0 || commission > 100) &&
        'teachers.validation.commission_range') ||
      (commissionType === 'fixed_per_lesson' &&
        commission < 0 &&
        'teachers.validation.commission_fixed_negative'),
  } satisfies { [K in keyof TeacherValues]?: TextKey | false };
}

export const recordOf = (values: TeacherValues) =>
  ({
    name: values.name.trim(),
    email: textOrNull(values.email),
    phone: normalizePhone(values.phone) ?? textOrNull(values.phone),
    title: values.title,
    academicTitle: textOrNull(values.academicTitle),
    gender: values.gender,
    specialization: textOrNull(values.specialization),
    commissionType: values.commissionType,
    commission: values.commission ?? 0,
    active: values.active,
  }) satisfies TeacherInput;
