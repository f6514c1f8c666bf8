import type { GroupWithRelations as Group } from '../../../../host/handlers/groups.ts';
import { StatusBadge } from '../../../shell/kit/index.ts';
import { otherSeats } from '../other-seats.ts';

interface OtherSeatsProps {
  group: Group;
  groups: Group[];
  /** The ids of the student's groups. */
  groupIds?: string[];
}

export const OtherSeats = ({ group, groups, groupIds }: OtherSeatsProps) => (
  <StatusBadge variant="warning" className="h-auto py-0.5 leading-4 whitespace-normal empty:hidden">
    {otherSeats(group, groups, groupIds)}
  </StatusBadge>
);
