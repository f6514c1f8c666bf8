import { useNavigate } from 'react-router-dom';
import { now } from '../../../common/clock.ts';
import type { NotificationItem } from '../../../host/handlers/notifications.ts';
import { api } from '../../shell/data/api.ts';
import { useAction } from '../../shell/data/operations.ts';

export type InboxTab = 'all' | 'unread';

/** Marks the row with `id` as read, or all rows if `id` is missing. */
export const asRead = (rows: NotificationItem[], id?: string) =>
  rows.map(row => (row.readAt || (id && row.id !== id) ? row : { ...row, readAt: now() }));

/** If an opened notification can't be marked as read, it stays unread without a message. */
export function useInboxActions(onRead: (id: string) => void, onAllRead: () => unknown) {
  const navigate = useNavigate();
  const markRead = useAction(api.notifications.markRead, { tell: ignore, after: (_, id) => onRead(id) });
  const markAllRead = useAction(() => api.notifications.markAllRead(), { after: onAllRead });

  function open({ id, readAt, link }: NotificationItem) {
    if (!readAt && !markRead.busyWith(id)) markRead(id);
    if (link) navigate(link);
  }
  return { open, markAllRead };
}

const ignore = () => {};
