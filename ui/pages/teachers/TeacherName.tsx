import { type Titled, titleOf } from './names.ts';

/** In separate `bdi`s, or a Latin title would be shown after an Arabic name. */
export const TeacherName = ({ teacher }: { teacher: Titled }) => (
  <>
    <bdi>{titleOf(teacher)}</bdi> <bdi>{nameOf(teacher)}</bdi>
  </>
);

const nameOf = ({ name }: Titled) => name.trim() || '—';
