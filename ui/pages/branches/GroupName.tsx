import type { ReactNode } from 'react';
import { cx } from '../../shell/kit/index.ts';

interface GroupNameProps {
  name: string;
  /** The host names it only if the centre has several. */
  branch?: string | null;
  /** When the group meets. Elements need a key. */
  times?: ReactNode[];
  className?: string;
}

/** In a table, with the branch below the name: groups of two branches can be called alike. */
export function GroupName({ name, branch, times = [], className }: GroupNameProps) {
  const facts = branch ? [<bdi key="branch">{branch}</bdi>, ...times] : times;
  return (
    <>
      <p className={cx('lines', className)} dir="auto">
        {name}
      </p>
      {facts.length > 0 && (
        <p className="hint">{facts.flatMap((fact, index) => (index ? [' · ', fact] : fact))}</p>
      )}
    </>
  );
}
