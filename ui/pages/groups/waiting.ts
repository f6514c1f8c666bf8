import { useNavigate } from 'react-router-dom';
import type { Group } from '../../../db/schema/index.ts';
import { useAuthz } from '../../shell/contexts/session.tsx';
import { api } from '../../shell/data/api.ts';
import type { MessageWithLook } from '../../shell/data/errors.ts';

type Named = Pick<Group, 'id' | 'name'>;

/** Zero also if the line is cut: what was stored before isn't told as a failure. */
export const countWaiting = ({ id }: Named) => api.bookingRequests.countWaiting(id).catch(() => 0);

/** Completes a message about the requests that wait for a group by a button to them, for those who may see them. */
export function useLeadToWaiting() {
  const { has } = useAuthz();
  const navigate = useNavigate();
  return ({ id, name }: Named, message: MessageWithLook): MessageWithLook =>
    has('booking_requests.view')
      ? {
          ...message,
          next: [
            {
              label: 'nav.booking_requests',
              go: () => navigate('/booking-requests', { state: { sought: name, groupId: id } }),
            },
          ],
        }
      : {
          ...message,
          more: [...(message.more ?? []), { key: 'groups.toast.tell_who_accepts' }],
        };
}
