import { CheckCheck } from 'lucide-react';
import type { ReactNode } from 'react';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { Button, type ButtonProps, CountBadge, Tabs } from '../../shell/kit/index.ts';
import type { InboxTab } from './inbox.ts';

interface InboxTabsProps {
  value: InboxTab;
  onChange: (tab: InboxTab) => void;
  unread: number;
  children: ReactNode;
}

export function InboxTabs({ unread, ...tabs }: InboxTabsProps) {
  const { t } = useLanguage();
  const unreadLabel = (
    <>
      {t('header.tab_unread')}
      <CountBadge count={unread} />
    </>
  );
  return (
    <Tabs
      {...tabs}
      tabs={[
        { id: 'all', label: t('header.tab_all') },
        { id: 'unread', label: unreadLabel },
      ]}
    />
  );
}

export function MarkAllReadButton({
  action,
  ...button
}: ButtonProps & { action: { (): unknown; busy: boolean } }) {
  const { t } = useLanguage();
  return (
    <Button {...button} icon={CheckCheck} busy={action.busy} onClick={() => action()}>
      {t('header.mark_all_read')}
    </Button>
  );
}
