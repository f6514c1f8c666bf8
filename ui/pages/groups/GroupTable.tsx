import type { ReactNode } from 'react';
import { scheduledWeekdays } from '../../../common/schedule.ts';
import type { GroupWithRelations } from '../../../host/handlers/groups.ts';
import { useLanguage, useVerticalT } from '../../shell/contexts/language.tsx';
import { formatWeekdays } from '../../shell/display/weekdays.ts';
import { StatusBadge, Table } from '../../shell/kit/index.ts';
import { ScheduleTimes } from './ScheduleTimes.tsx';
import { Seats } from './Seats.tsx';

interface GroupTableProps {
  /** Active ones. */
  groups: GroupWithRelations[];
  menuOf: (group: GroupWithRelations) => ReactNode;
}

const COLUMNS = ['name', 'subject', 'teacher', 'schedule', 'capacity', 'status'] as const;

export function GroupTable({ groups, menuOf }: GroupTableProps) {
  const t = useVerticalT();
  return (
    <Table>
      <thead>
        <tr>
          {COLUMNS.map(column => (
            <th key={column}>{t(`groups.list.col_${column}`)}</th>
          ))}
          <th>
            <span className="sr-only">{t('common.actions')}</span>
          </th>
        </tr>
      </thead>
      <tbody>
        {groups.map(group => (
          <GroupRow key={group.id} group={group} menu={menuOf(group)} />
        ))}
      </tbody>
    </Table>
  );
}

function GroupRow({ group, menu }: { group: GroupWithRelations; menu: ReactNode }) {
  const { t } = useLanguage();
  return (
    <tr>
      <td className="py-1.5">
        <p className="w-fit max-w-72 truncate font-medium text-ink" dir="auto" title={group.name}>
          {group.name}
        </p>
        <p className="hint">{group.semester?.name}</p>
      </td>
      <td>{group.subject?.name}</td>
      <td>{group.teacher?.name}</td>
      <td className="py-1.5">
        <p>{formatWeekdays(scheduledWeekdays(group), t) || <span className="faint">—</span>}</p>
        <p className="hint">
          <ScheduleTimes group={group} />
        </p>
      </td>
      <td>
        <Seats group={group} />
      </td>
      <td>
        <StatusBadge variant="success">{t('common.active')}</StatusBadge>
      </td>
      <td className="tight">{menu}</td>
    </tr>
  );
}
