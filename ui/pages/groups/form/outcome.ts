import type { GroupWithRelations } from '../../../../host/handlers/groups.ts';
import type { VerticalT } from '../../../shell/contexts/language.tsx';
import type { api } from '../../../shell/data/api.ts';
import { errToMessage, type Message } from '../../../shell/data/errors.ts';

type Created = Awaited<ReturnType<typeof api.groups.create>>;

export function tellCreated({ withoutMeeting }: Created, t: VerticalT, addStudents?: () => void): Message {
  const next = addStudents && [{ label: 'groups.toast.add_students_btn' as const, go: addStudents }];
  if (!withoutMeeting) return { key: 'groups.toast.created', next };
  return {
    key: 'groups.toast.created_without_meeting',
    params: { reason: errToMessage({ reason: withoutMeeting }, t) },
    tone: 'warning',
    lasting: true,
    next,
  };
}

/** Of a switch to online teaching the families are told, of one back to the room they are not. */
export function tellUpdated(group: GroupWithRelations, before: GroupWithRelations): Message {
  const REMOTE = { offline: 0, hybrid: 1, online: 2 };
  const meetsMoreInPerson = REMOTE[group.deliveryMode] < REMOTE[before.deliveryMode];
  return meetsMoreInPerson && group.occupancyCount > 0
    ? { key: 'groups.toast.updated_in_person', tone: 'warning', lasting: true }
    : 'groups.toast.updated';
}
