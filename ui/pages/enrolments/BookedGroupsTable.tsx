import { Eye } from 'lucide-react';
import type { ReactNode } from 'react';
import type { GroupWithRelations } from '../../../host/handlers/groups.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { Button, StatusBadge, Table } from '../../shell/kit/index.ts';
import { Seats, TermNote, useGroupHead } from '../groups/index.ts';

interface BookedGroupsTableProps {
  groups: GroupWithRelations[];
  menuOf: (group: GroupWithRelations) => ReactNode;
  onOpen: (group: GroupWithRelations) => void;
}

const COLUMNS = {
  name: 'name',
  subject: 'text',
  teacher: 'person',
  capacity: { kind: 'number', width: 104 },
  status: 'status',
  actions: { kind: 'menu', width: 190 },
} as const;

export function BookedGroupsTable({ groups, menuOf, onOpen }: BookedGroupsTableProps) {
  const t = useVerticalT();
  return (
    <Table
      columns={COLUMNS}
      headOf={useGroupHead()}
      rows={groups}
      cellsOf={group => ({
        name: group.name,
        subject: (
          <>
            <bdi>{group.subject?.name ?? '—'}</bdi>
            <TermNote group={group} />
          </>
        ),
        teacher: group.teacher?.name,
        capacity: <Seats group={group} />,
        status: <StatusBadge variant="success">{t('bookings.active_label')}</StatusBadge>,
        actions: (
          <div className="flex items-center gap-1">
            <Button variant="ghost" size="sm" icon={Eye} onClick={() => onOpen(group)}>
              <span className="max-md:sr-only">{t('bookings.view_bookings')}</span>
            </Button>
            {menuOf(group)}
          </div>
        ),
      })}
    />
  );
}
