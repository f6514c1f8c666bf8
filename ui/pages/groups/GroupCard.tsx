/*
 * Lays out one group as a card: name, subject and term on top, then teacher, weekly hours, place
 * and delivery mode. It loads nothing and decides nothing about what the user may do; menu, footer
 * and actions come from the caller, which lets the active list and the archive share it.
 */
import { CalendarDays, MapPin, Presentation, Video } from 'lucide-react';
import type { ReactNode } from 'react';
import { weeklyHours } from '../../../common/schedule.ts';
import type { GroupWithRelations } from '../../../host/handlers/groups.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { withBranch } from '../../shell/display/tell-apart.ts';
import { formatWeekdays } from '../../shell/display/weekdays.ts';
import { Fact, Ltr, RecordCard } from '../../shell/kit/index.ts';

interface GroupCardProps {
  group: GroupWithRelations;
  /** Shown if the group has no days. */
  noSchedule: string;
  /** Stands after the name of its term. Missing in the archive. */
  termNote?: ReactNode;
  menu?: ReactNode;
  footer: ReactNode;
  actions: ReactNode;
}

/**
 * `slots` holds the menu, footer and actions, handed on to the card untouched.
 */
export function GroupCard({ group, noSchedule, termNote, ...slots }: GroupCardProps) {
  const { t } = useLanguage();
  const { subject, semester, teacher, deliveryMode } = group;
  const week = weeklyHours(group);
  // The place belongs to the schedule, so a group without weekly hours shows none even if one is
  // stored.
  const location = week.length > 0 && group.scheduleJson?.location;
  // False for an offline group. Otherwise the text stands at the end of the place's line, or on a
  // line of its own if there is no place.
  const remote = deliveryMode !== 'offline' && t(`groups.form.delivery_mode_${deliveryMode}`);
  return (
    <RecordCard
      title={withBranch(group).name}
      subtitle={
        <>
          {`${subject?.name ?? '—'} · ${semester?.name ?? '—'}`}
          {termNote}
        </>
      }
      {...slots}
    >
      <Fact icon={Presentation}>{teacher?.name ?? '—'}</Fact>
      {week.map(({ days, hours }) => (
        <Fact
          key={hours}
          icon={CalendarDays}
          end={
            <span className="muted whitespace-nowrap">
              <Ltr>{hours}</Ltr>
            </span>
          }
        >
          {formatWeekdays(days, t)}
        </Fact>
      ))}
      {week.length === 0 && (
        <Fact icon={CalendarDays}>
          <span className="faint">{noSchedule}</span>
        </Fact>
      )}
      {location ? (
        <Fact icon={MapPin} end={remote && <span className="muted whitespace-nowrap">{remote}</span>}>
          {location}
        </Fact>
      ) : (
        remote && <Fact icon={Video}>{remote}</Fact>
      )}
    </RecordCard>
  );
}
