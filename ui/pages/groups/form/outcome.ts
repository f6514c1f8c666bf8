import { type ScheduledGroup, weekdayKey, weeklyLessons } from '../../../../common/schedule.ts';
import type { GroupWithRelations } from '../../../../host/handlers/groups.ts';
import type { VerticalT } from '../../../shell/contexts/language.tsx';
import type { api } from '../../../shell/data/api.ts';
import { differ } from '../../../shell/data/changes.ts';
import { errToMessage, type Message, type MessageWithLook } from '../../../shell/data/errors.ts';
import { isolated, listNames } from '../../../shell/display/format.ts';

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

/** The host notifies families only if a whole group moves online. After other changes of the week, staff must tell them. */
export function tellUpdated(group: Taught, before: ScheduledGroup, t: VerticalT): MessageWithLook {
  if (!group.occupancyCount || !changesWeek(group, before)) return { key: 'groups.toast.updated' };
  const alike = Map.groupBy(weeklyLessons(group), ({ startTime, endTime, deliveryMode }) => {
    const hours = isolated(`${startTime}–\u2060${endTime}`); // on one line
    return `${hours} (${t(`groups.form.delivery_mode_${deliveryMode}`)})`;
  });
  const lessons = Array.from(alike, ([how, ofDays]) => {
    const days = ofDays.map(({ weekday }) => t(`groups.form.day_${weekdayKey(weekday)}`));
    return `${days.join(t('common.list_separator'))} ${how}`;
  });
  return { key: 'groups.toast.updated_untold', params: { days: listNames(lessons) }, tone: 'warning' };
}

/** Whether a day or an hour is another one. */
export const changesHours = (group: ScheduledGroup, before: ScheduledGroup) =>
  differ(weekOf(group), weekOf(before));

/** Whether a day, an hour or a way of meeting is another one, except if the whole group moves online. */
export function changesWeek(group: ScheduledGroup, before: ScheduledGroup) {
  const withModes = before.deliveryMode !== 'offline';
  return differ(weekOf(group, withModes), weekOf(before, withModes));
}

const weekOf = (group: ScheduledGroup, withModes = false) =>
  weeklyLessons(group)
    .map(({ weekday, startTime, endTime, deliveryMode }) =>
      [weekday, startTime, endTime, withModes && deliveryMode].join(),
    )
    .sort();
