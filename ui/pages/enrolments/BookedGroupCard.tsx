import { Clock, Eye, Pencil } from 'lucide-react';
import type { ReactNode } from 'react';
import { useNavigate } from 'react-router-dom';
import { weeklyHours } from '../../../common/schedule.ts';
import type { GroupWithRelations } from '../../../host/handlers/groups.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { isolated } from '../../shell/display/format.ts';
import { formatWeekdays } from '../../shell/display/weekdays.ts';
import { Button, Fact, Menu, MenuItem, RecordCard, StatusBadge } from '../../shell/kit/index.ts';
import { PAGES } from '../../shell/layout/navigation.ts';
import { TermNote } from '../groups/index.ts';

interface BookedGroupCardProps {
  group: GroupWithRelations;
  menu: ReactNode;
  onOpen: () => void;
  /** Missing in the archive. */
  roster?: ReactNode;
}

export function BookedGroupCard({ group, menu, onOpen, roster }: BookedGroupCardProps) {
  const t = useVerticalT();
  const { start_time: start, end_time: end } = group.scheduleJson ?? {};
  const usual = start && end ? isolated(`${start}-${end}`) : t('bookings.no_schedule_dash');
  const week = weeklyHours(group);
  const times = week.map(({ days, hours }) => `${formatWeekdays(days, t)} ${isolated(hours)}`);
  return (
    <RecordCard
      title={group.name}
      subtitle={
        <>
          {group.subject?.name ?? '—'}
          {roster && <TermNote group={group} />}
        </>
      }
      menu={menu}
      actions={
        <Button variant="ghost" icon={Eye} onClick={onOpen}>
          {t('bookings.view_bookings')}
        </Button>
      }
    >
      <Fact
        icon={PAGES.teachers.icon}
        end={
          <StatusBadge variant={roster ? 'success' : undefined}>
            {t(roster ? 'bookings.active_label' : 'bookings.archived_label')}
          </StatusBadge>
        }
      >
        {group.teacher?.name ?? '—'}
      </Fact>
      {roster ? (
        (times.length > 1 ? times : [usual]).map(value => (
          <Fact key={value} icon={Clock}>
            {t('bookings.schedule_label', { value })}
          </Fact>
        ))
      ) : (
        <Fact icon={PAGES.students.icon}>
          {t('bookings.students_enrolled', { count: group.occupancyCount })}
        </Fact>
      )}
      {roster}
    </RecordCard>
  );
}

export function GroupMenu({ group, children }: { group: GroupWithRelations; children: ReactNode }) {
  const t = useVerticalT();
  const navigate = useNavigate();
  return (
    <Menu>
      <MenuItem icon={Pencil} onSelect={() => navigate(`/groups?edit=${group.id}`)}>
        {t('common.edit')}
      </MenuItem>
      {children}
    </Menu>
  );
}
