import type { ReactNode } from 'react';
import { scheduledWeekdays } from '../../../common/schedule.ts';
import type { GroupWithRelations } from '../../../host/handlers/groups.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { formatWeekdays } from '../../shell/display/weekdays.ts';
import { Table } from '../../shell/kit/index.ts';
import { GroupBadge } from './GroupBadge.tsx';
import { ScheduleTimes } from './ScheduleTimes.tsx';
import { Seats } from './Seats.tsx';
import { useGroupHead } from './useGroupHead.ts';

interface GroupTableProps {
  /** Running ones. */
  groups: GroupWithRelations[];
  menuOf: (group: GroupWithRelations) => ReactNode;
}

const COLUMNS = {
  name: 'text',
  subject: 'text',
  teacher: 'text',
  schedule: 'text',
  capacity: 104,
  status: 'status',
  actions: 'menu',
} as const;

export function GroupTable({ groups, menuOf }: GroupTableProps) {
  return (
    <Table columns={COLUMNS} headOf={useGroupHead()}>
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
        <p className="truncate font-medium text-ink" dir="auto">
          {group.name}
        </p>
        <p className="hint">
          <bdi>{group.semester?.name}</bdi>
        </p>
      </td>
      <td>{group.subject && <bdi>{group.subject.name}</bdi>}</td>
      <td>{group.teacher && <bdi>{group.teacher.name}</bdi>}</td>
      <td className="py-1.5">
        <p>{formatWeekdays(scheduledWeekdays(group), t) || <span className="faint">—</span>}</p>
        <p className="hint">
          <ScheduleTimes group={group} />
        </p>
      </td>
      <td className="end">
        <Seats group={group} />
      </td>
      <td>
        <GroupBadge group={group} open="common.active" />
      </td>
      <td className="tight end">{menu}</td>
    </tr>
  );
}
