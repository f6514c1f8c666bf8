import { cx } from '../../shell/kit/index.ts';

interface GroupNameProps {
  name: string;
  /** The host names it only if the centre has several. */
  branch?: string | null;
  className?: string;
}

/** In a table, with the branch below the name: groups of two branches can be called alike. */
export const GroupName = ({ name, branch, className }: GroupNameProps) => (
  <>
    <p className={cx('lines', className)} dir="auto">
      {name}
    </p>
    {branch && (
      <p className="hint">
        <bdi>{branch}</bdi>
      </p>
    )}
  </>
);
