import { useVerticalT } from '../../shell/contexts/language.tsx';

type Column = 'name' | 'subject' | 'teacher' | 'schedule' | 'capacity' | 'status' | 'actions';

export function useGroupHead() {
  const t = useVerticalT();
  return (column: Column) => column !== 'actions' && t(`groups.list.col_${column}`);
}
