import { type Titled, titleOf } from './names.ts';

/** Title and name are kept apart, or a Latin title would end up behind an Arabic name. */
export const TeacherName = ({ teacher }: { teacher: Titled }) => (
  <>
    <bdi>{titleOf(teacher)}</bdi> <bdi>{nameOf(teacher)}</bdi>
  </>
);

/** In one line. Each is cut at its own end, or a long Arabic name would lose its beginning behind a Latin title. */
export const TeacherNameLine = ({ teacher }: { teacher: Titled }) => (
  <span className="flex gap-1">
    <bdi>{titleOf(teacher)}</bdi> <bdi className="lines">{nameOf(teacher)}</bdi>
  </span>
);

const nameOf = ({ name }: Titled) => name.trim() || '—';
