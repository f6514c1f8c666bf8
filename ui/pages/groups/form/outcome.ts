import { type ScheduledGroup, weekdayKey, weeklyLessons } from '../../../../common/schedule.ts';
import type { GroupWithRelations } from '../../../../host/handlers/groups.ts';
import type { VerticalT } from '../../../shell/contexts/language.tsx';
import type { api } from '../../../shell/data/api.ts';
import { errToMessage, type Message } from '../../../shell/data/errors.ts';
import { listNames } from '../../../shell/display/format.ts';

type Created = Awaited<ReturnType<typeof api.groups.create>>;

export function tellCreated({ withoutMeeting }: Created, t: VerticalT, addStudents?: () => void): Message {
  const next = addStudents && [{ label: 'groups.toast.add_students_btn' as const, go: addStudents }];
  if (!withoutMeeting) return { key: 'groups.toast.created', next };
  return {
    key: 'groups.toast.created_without_meeting',
    params: { reason: errToMessage({ reason: withoutMeeting }, t) },
    tone: 'warning',
    next,
  };
}

type Taught = ScheduledGroup & Pick<GroupWithRelations, 'occupancyCount'>;

/** The host notifies families only if a whole group moves online. After other changes of mode, staff must tell them. */
export function tellUpdated(group: Taught, before: ScheduledGroup, t: VerticalT): Message {
  const modes = new Map(weeklyLessons(before).map(({ weekday, deliveryMode }) => [weekday, deliveryMode]));
  const changed = weeklyLessons(group).filter(
    ({ weekday, deliveryMode }) => (modes.get(weekday) ?? deliveryMode) !== deliveryMode,
  );
  if (before.deliveryMode === 'offline' || !changed.length || !group.occupancyCount)
    return 'groups.toast.updated';
  const days = changed.map(({ weekday, deliveryMode }) => {
    const day = t(`groups.form.day_${weekdayKey(weekday)}`);
    return `${day} (${t(`groups.form.delivery_mode_${deliveryMode}`)})`;
  });
  return {
    key: 'groups.toast.updated_untold',
    params: { days: listNames(days) },
    tone: 'warning',
  };
}
