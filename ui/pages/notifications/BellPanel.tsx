import { ArrowRight, BellOff } from 'lucide-react';
import { useState } from 'react';
import { Link } from 'react-router-dom';
import type { NotificationItem } from '../../../host/handlers/notifications.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { EmptyState, StatusBadge } from '../../shell/kit/index.ts';
import { InboxTabs, MarkAllReadButton } from './InboxControls.tsx';
import type { InboxTab, useInboxActions } from './inbox.ts';
import { NotificationList, NotificationPlaceholders } from './NotificationList.tsx';

interface BellPanelProps {
  items?: NotificationItem[];
  unread: number;
  onOpen: (item: NotificationItem) => void;
  markAllRead: ReturnType<typeof useInboxActions>['markAllRead'];
  onClose: () => void;
}

export function BellPanel({ items, unread, onOpen, markAllRead, onClose }: BellPanelProps) {
  const { t } = useLanguage();
  const [tab, setTab] = useState<InboxTab>('all');
  const shown = items?.filter(item => tab === 'all' || !item.readAt);

  function open(item: NotificationItem) {
    onClose();
    onOpen(item);
  }

  return (
    <div className="[&_.tabs-root]:gap-0 [&_.tabs]:px-4">
      <div className="flex h-12 items-center gap-2 ps-4 pe-2">
        <h2 className="font-semibold">{t('header.notifications')}</h2>
        {unread > 0 && (
          <>
            <StatusBadge variant="info">{t('header.unread_count', { count: unread })}</StatusBadge>
            <MarkAllReadButton action={markAllRead} variant="ghost" size="sm" className="ms-auto" />
          </>
        )}
      </div>
      <InboxTabs value={tab} onChange={setTab} unread={unread}>
        <div className="max-h-[min(440px,60vh)] overflow-y-auto">
          {shown ? <NotificationList items={shown} onOpen={open} /> : <NotificationPlaceholders count={3} />}
          {shown?.length === 0 && (
            <EmptyState
              icon={BellOff}
              title={t(tab === 'all' ? 'header.no_notifications' : 'header.no_unread_notifications')}
            />
          )}
        </div>
      </InboxTabs>
      <Link
        to="/notifications"
        className="flex h-11 items-center justify-center gap-2 border-t border-line font-medium text-primary-ink -outline-offset-2 hover:bg-hover"
        onClick={onClose}
      >
        {t('header.view_all_notifications')}
        <ArrowRight />
      </Link>
    </div>
  );
}
