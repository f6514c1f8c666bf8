import { type Titled, titleOf } from './names.ts';

/** Title and name are kept apart, or a Latin title would end up behind an Arabic name. */
export const TeacherName = ({ teacher }: { teacher: Titled }) => (
  <>
    <bdi>{titleOf(teacher)}</bdi> <bdi>{nameOf(teacher)}</bdi>
  </>
);

const nameOf = ({ name }: Titled) => name.trim() || '—';
