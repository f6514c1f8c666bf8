import { useVerticalT } from '../../shell/contexts/language.tsx';

type Column = 'name' | 'subject' | 'teacher' | 'schedule' | 'capacity' | 'status';

/** The head of a table of groups, whose rows end with their actions. */
export function GroupColumns({ columns }: { columns: readonly Column[] }) {
  const t = useVerticalT();
  return (
    <thead>
      <tr>
        {columns.map(column => (
          <th key={column}>{t(`groups.list.col_${column}`)}</th>
        ))}
        <th>
          <span className="sr-only">{t('common.actions')}</span>
        </th>
      </tr>
    </thead>
  );
}
