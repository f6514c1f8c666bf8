import { Bell, BellOff } from 'lucide-react';
import { useState } from 'react';
import type { NotificationItem } from '../../../host/handlers/notifications.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useList } from '../../shell/data/list.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { Card, EmptyState, PageHeader, Pagination } from '../../shell/kit/index.ts';
import { Pending } from '../../shell/layout/Pending.tsx';
import { dayBucketLabel } from './day-groups.ts';
import { InboxTabs, MarkAllReadButton } from './InboxControls.tsx';
import { asRead, type InboxTab, useInboxActions } from './inbox.ts';
import { NotificationList, NotificationPlaceholders } from './NotificationList.tsx';

async function loadInbox(tab: InboxTab) {
  const [{ rows, total }, unread] = await Promise.all([
    api.notifications.list({ limit: 100, unreadOnly: tab === 'unread' }),
    api.notifications.unreadCount(),
  ]);
  return { rows, total, unread };
}

export default function NotificationsPage() {
  const { t } = useLanguage();
  const [tab, setTab] = useState<InboxTab>('all');

  const inbox = useOperation(() => loadInbox(tab), [tab], { keepPrevious: true, silent: true });
  const { total = 0, unread = 0 } = inbox.data ?? {};

  const { open, markAllRead } = useInboxActions(
    id =>
      inbox.setData(last => ({ ...last, rows: asRead(last.rows, id), unread: Math.max(0, last.unread - 1) })),
    () => {
      inbox.setData(last => ({ ...last, rows: asRead(last.rows), unread: 0 }));
      if (tab === 'unread') inbox.reload();
    },
  );

  function content() {
    if (inbox.loading)
      return (
        <Card flush>
          <NotificationPlaceholders count={5} />
        </Card>
      );
    if (!inbox.data) return <Pending operation={inbox} />;
    return inbox.data.rows.length ? (
      <DayGroups items={inbox.data.rows} onOpen={open} />
    ) : (
      <EmptyInbox tab={tab} />
    );
  }

  return (
    <>
      <PageHeader
        icon={Bell}
        title={t('notifications_page.title')}
        subtitle={t('notifications_page.subtitle', { total })}
        actions={unread > 0 && <MarkAllReadButton action={markAllRead} />}
      />
      <InboxTabs value={tab} onChange={setTab} unread={unread}>
        {content()}
      </InboxTabs>
    </>
  );
}

function DayGroups({
  items,
  onOpen,
}: {
  items: NotificationItem[];
  onOpen: (item: NotificationItem) => void;
}) {
  const { t } = useLanguage();
  const { paged, pager } = useList(items, { pageSize: 25 });
  return (
    <div className="flex flex-col gap-4">
      {[...Map.groupBy(paged, item => dayBucketLabel(item.createdAt))].map(([label, ofGroup]) => (
        <section key={label}>
          <h2 className="mb-2 text-xs font-semibold text-ink-3 uppercase">
            {t(`notifications_page.group.${label}`)}
          </h2>
          <Card flush>
            <NotificationList items={ofGroup} onOpen={onOpen} />
          </Card>
        </section>
      ))}
      <Pagination {...pager} itemLabel={t('notifications_page.item_label')} />
    </div>
  );
}

function EmptyInbox({ tab }: { tab: InboxTab }) {
  const { t } = useLanguage();
  return (
    <Card flush>
      <EmptyState
        icon={BellOff}
        title={t(tab === 'all' ? 'notifications_page.empty_title' : 'notifications_page.all_caught_up')}
        description={t(
          tab === 'all' ? 'notifications_page.empty_sub' : 'notifications_page.all_caught_up_sub',
        )}
      />
    </Card>
  );
}
