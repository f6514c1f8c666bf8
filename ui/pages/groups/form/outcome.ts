import type { GroupWithRelations } from '../../../../host/handlers/groups.ts';
import type { Translate } from '../../../shell/contexts/language.tsx';
import type { api } from '../../../shell/data/api.ts';
import { errToMessage, type Message } from '../../../shell/data/errors.ts';

type Created = Awaited<ReturnType<typeof api.groups.create>>;

export const tellCreated = ({ withoutMeeting }: Created, t: Translate): Message =>
  withoutMeeting
    ? {
        key: 'groups.toast.created_without_meeting',
        params: { reason: errToMessage({ reason: withoutMeeting }, t) },
        tone: 'warning',
        lasting: true,
      }
    : 'groups.toast.created';

/** Of a switch to online teaching the families are told, of one back to the room they are not. */
export function tellUpdated(group: GroupWithRelations, before: GroupWithRelations): Message {
  const REMOTE = { offline: 0, hybrid: 1, online: 2 };
  const meetsMoreInPerson = REMOTE[group.deliveryMode] < REMOTE[before.deliveryMode];
  return meetsMoreInPerson && group.occupancyCount > 0
    ? { key: 'groups.toast.updated_in_person', tone: 'warning', lasting: true }
    : 'groups.toast.updated';
}
