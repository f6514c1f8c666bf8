import { useNavigate } from 'react-router-dom';
import { addDays, today } from '../../../common/day.ts';
import type { GroupWithRelations } from '../../../host/handlers/groups.ts';
import type { Message } from '../../shell/data/errors.ts';
import { isolated } from '../../shell/display/format.ts';

/**
 * What is said after a group was archived if its students would come to a closed door. At a term's end, when forty groups
 * are archived in a row, none of them come any more.
 */
export function useTellArchived() {
  const navigate = useNavigate();
  return ({ id, name, occupancyCount: count, semester }: GroupWithRelations): Message | undefined => {
    const goesOn = !semester || semester.endDate >= addDays(today(), 7);
    if (!count || !goesOn) return;
    return {
      key: 'groups.toast.archived_with_students',
      params: { name: isolated(name), count },
      tone: 'warning',
      next: [{ label: 'groups.toast.its_students_btn', go: () => navigate(`/bookings?group=${id}`) }],
    };
  };
}
