import { Bell } from 'lucide-react';
import { useState } from 'react';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { REGULARLY, useOperation } from '../../shell/data/operations.ts';
import { CountBadge, Popover } from '../../shell/kit/index.ts';
import { BellPanel } from './BellPanel.tsx';
import { asRead, useInboxActions } from './inbox.ts';

export function NotificationsBell() {
  const { t, isRTL } = useLanguage();
  const [isOpen, setOpen] = useState(false);

  const unread = useOperation(api.notifications.unreadCount, [], { silent: true, ...REGULARLY });
  const recent = useOperation(
    () => (isOpen ? api.notifications.listRecent({ limit: 12 }).catch(() => []) : undefined),
    [isOpen],
    { keepPrevious: true },
  );
  const { open, markAllRead } = useInboxActions(
    id => {
      recent.setData(rows => asRead(rows, id));
      unread.setData(count => Math.max(0, count - 1));
    },
    () => {
      recent.setData(asRead);
      unread.setData(() => 0);
    },
  );

  const label = t('header.notifications');
  const button = (
    <button type="button" className="header-btn" title={label} aria-label={label}>
      <Bell />
      <CountBadge count={unread.data} corner />
    </button>
  );
  return (
    // Aligned with the button's right edge in both languages, like the user menu.
    <Popover
      trigger={button}
      open={isOpen}
      onOpenChange={setOpen}
      align={isRTL ? 'start' : 'end'}
      width={380}
      flush
      aria-label={label}
    >
      <BellPanel
        items={recent.data}
        unread={unread.data ?? 0}
        onOpen={open}
        markAllRead={markAllRead}
        onClose={() => setOpen(false)}
      />
    </Popover>
  );
}
