import type { Teacher } from '../../../db/schema/index.ts';

export type Titled = Pick<Teacher, 'name'> & Partial<Pick<Teacher, 'title' | 'academicTitle'>>;

export const titleOf = ({ title, academicTitle }: Titled) => academicTitle?.trim() || title?.trim() || '';

export const teacherDisplayName = (teacher: Titled) => `${titleOf(teacher)} ${teacher.name}`.trim();

export const teacherInitial = (name: string) => [...name.trim()][0]?.toUpperCase() ?? 'T';
