import type { Teacher } from '../../../db/schema/index.ts';

type Titled = Pick<Teacher, 'name'> & Partial<Pick<Teacher, 'title' | 'academicTitle'>>;

export const teacherDisplayName = ({ name, title, academicTitle }: Titled) =>
  `${academicTitle?.trim() || title?.trim() || ''} ${name}`.trim();

export const teacherInitial = (name: string) => [...name.trim()][0]?.toUpperCase() ?? 'T';
