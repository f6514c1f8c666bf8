import { notificationBody, notificationTitle } from '../../../common/notices.ts';
import type { NotificationItem } from '../../../host/handlers/notifications.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { formatRelativeTime } from '../../shell/display/format.ts';
import { cx, IconTile, Skeleton } from '../../shell/kit/index.ts';
import { notificationTypeStyle } from './notification.ts';

const ROW = 'flex w-full items-start gap-3 px-4 py-3 text-start';

interface NotificationListProps {
  items: NotificationItem[];
  onOpen: (item: NotificationItem) => void;
}

export const NotificationList = ({ items, onOpen }: NotificationListProps) => (
  <ul className="divide-y divide-line">
    {items.map(item => (
      <li key={item.id}>
        <NotificationRow item={item} onClick={() => onOpen(item)} />
      </li>
    ))}
  </ul>
);

function NotificationRow({ item, onClick }: { item: NotificationItem; onClick: () => void }) {
  const t = useVerticalT();
  const body = notificationBody(item, t);
  return (
    <button
      type="button"
      className={cx(ROW, '-outline-offset-2 hover:bg-hover', !item.readAt && 'bg-selected')}
      onClick={onClick}
    >
      <IconTile {...notificationTypeStyle(item.type)} />
      <span className="min-w-0 flex-1">
        <span className="flex items-center gap-2">
          <span className={cx('lines', item.readAt ? 'font-medium' : 'font-semibold')}>
            {notificationTitle(item, t)}
          </span>
          {!item.readAt && (
            <span className="dot tone-primary" role="img" aria-label={t('header.tab_unread')} />
          )}
          <span className="ms-auto shrink-0 text-xs text-ink-3">{formatRelativeTime(item.createdAt, t)}</span>
        </span>
        {body && <span className="line-clamp-2 text-sm text-ink-2 wrap-anywhere">{body}</span>}
      </span>
    </button>
  );
}

export const NotificationPlaceholders = ({ count }: { count: number }) =>
  [...Array(count).keys()].map(row => (
    <div key={row} className={ROW}>
      <Skeleton width={36} height={36} borderRadius={8} />
      <div className="grid flex-1 gap-2">
        <Skeleton width="45%" height={14} />
        <Skeleton width="75%" height={12} />
      </div>
    </div>
  ));
