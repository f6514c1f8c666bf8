import { useVerticalT } from '../../shell/contexts/language.tsx';

type Column = 'name' | 'subject' | 'teacher' | 'schedule' | 'capacity' | 'status' | 'actions';

/** What stands above the columns of a table of groups. */
export function useGroupHead() {
  const t = useVerticalT();
  return (column: Column) => column !== 'actions' && t(`groups.list.col_${column}`);
}
