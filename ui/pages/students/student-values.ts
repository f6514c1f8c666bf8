import { textOrNull } from '../../../common/input.ts';
import { normalizePhone } from '../../../common/phone.ts';
import type { Student } from '../../../db/schema/index.ts';
import type { StudentInput } from '../../../host/handlers/students.ts';

type StudentValues = ReturnType<typeof valuesOf>;
export type StudentRecord = ReturnType<typeof recordOf>;

export const valuesOf = (student?: Partial<Student>) => ({
  fullName: student?.fullName ?? '',
  phone: student?.phone ?? '',
  parentPhone: student?.parentPhone ?? '',
  email: student?.email ?? '',
  grade: student?.grade ?? '',
  gender: student?.gender ?? ('' as const),
  faculty: student?.faculty ?? '',
  academicYear: student?.academicYear ?? '',
  notes: student?.notes ?? '',
  parentNotes: student?.parentNotes ?? '',
  branchId: student?.branchId ?? '',
});

export const recordOf = (values: StudentValues) =>
  ({
    fullName: values.fullName.trim(),
    phone: normalizePhone(values.phone),
    parentPhone: normalizePhone(values.parentPhone),
    email: textOrNull(values.email),
    grade: values.grade || null,
    gender: values.gender || null,
    faculty: textOrNull(values.faculty),
    academicYear: textOrNull(values.academicYear),
    notes: textOrNull(values.notes),
    parentNotes: textOrNull(values.parentNotes),
    branchId: values.branchId || null,
  }) satisfies StudentInput;
