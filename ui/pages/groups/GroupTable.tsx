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
  name: { kind: 'text', className: 'py-1.5' },
  subject: 'text',
  teacher: 'person',
  schedule: { kind: 'text', className: 'py-1.5' },
  capacity: { kind: 'number', width: 104 },
  status: { kind: 'status', width: 120 },
  actions: 'menu',
} as const;

export function GroupTable({ groups, menuOf }: GroupTableProps) {
  const { t } = useLanguage();
  return (
    <Table
      columns={COLUMNS}
      headOf={useGroupHead()}
      rows={groups}
      cellsOf={group => ({
        name: (
          <>
            <p className="lines font-medium text-ink" dir="auto">
              {group.name}
            </p>
            <p className="hint">
              <bdi>{group.semester?.name}</bdi>
            </p>
          </>
        ),
        subject: group.subject?.name,
        teacher: group.teacher?.name,
        schedule: (
          <>
            <p>{formatWeekdays(scheduledWeekdays(group), t) || <span className="faint">—</span>}</p>
            <p className="hint">
              <ScheduleTimes group={group} />
            </p>
          </>
        ),
        capacity: <Seats group={group} />,
        status: <GroupBadge group={group} open="common.active" />,
        actions: menuOf(group),
      })}
    />
  );
}
