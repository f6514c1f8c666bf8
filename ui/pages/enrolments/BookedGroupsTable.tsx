import { Eye } from 'lucide-react';
import type { ReactNode } from 'react';
import type { GroupWithRelations } from '../../../host/handlers/groups.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { Button, Table } from '../../shell/kit/index.ts';
import { GroupBadge, Seats, useGroupHead } from '../groups/index.ts';

interface BookedGroupsTableProps {
  groups: GroupWithRelations[];
  menuOf: (group: GroupWithRelations) => ReactNode;
  onOpen: (group: GroupWithRelations) => void;
}

const COLUMNS = {
  name: 'text',
  subject: 'text',
  teacher: 'text',
  capacity: 104,
  status: 'status',
} as const;

export function BookedGroupsTable({ groups, menuOf, onOpen }: BookedGroupsTableProps) {
  const t = useVerticalT();
  return (
    <Table columns={{ ...COLUMNS, actions: 190 }} headOf={useGroupHead()}>
      <tbody>
        {groups.map(group => (
          <tr key={group.id}>
            <td className="name">
              <bdi>{group.name}</bdi>
            </td>
            <td>{group.subject && <bdi>{group.subject.name}</bdi>}</td>
            <td>{group.teacher && <bdi>{group.teacher.name}</bdi>}</td>
            <td className="end">
              <Seats group={group} />
            </td>
            <td>
              <GroupBadge group={group} />
            </td>
            <td className="tight end">
              <div className="flex items-center gap-1">
                <Button variant="ghost" size="sm" icon={Eye} onClick={() => onOpen(group)}>
                  <span className="max-md:sr-only">{t('bookings.view_bookings')}</span>
                </Button>
                {menuOf(group)}
              </div>
            </td>
          </tr>
        ))}
      </tbody>
    </Table>
  );
}
