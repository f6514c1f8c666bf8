import { ArrowLeft } from 'lucide-react';
import type { SupportTicket } from '../../../host/lib/control/tickets.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { Button, StatusBadge } from '../../shell/kit/index.ts';
import { supportRelativeTime } from './relative-time.ts';

export const MESSAGE_LENGTH = 8000;

const PRIORITY_STYLES = { premium: 'warning', priority: 'info', standard: 'neutral' } as const;
const TICKET_STATUS_STYLES = { open: 'info', resolved: 'success', closed: 'neutral' } as const;

export function TicketBadges({ ticket: { priority, status } }: { ticket: SupportTicket }) {
  const { t } = useLanguage();
  return (
    <>
      <StatusBadge variant={PRIORITY_STYLES[priority]} className="font-semibold uppercase">
        {t(`support.priority_${priority}`)}
      </StatusBadge>
      <StatusBadge variant={TICKET_STATUS_STYLES[status]}>{t(`support.status_${status}`)}</StatusBadge>
    </>
  );
}

export function Age({ of }: { of: string }) {
  const { language } = useLanguage();
  return (
    <time dateTime={of} className="shrink-0 text-xs text-ink-3">
      {supportRelativeTime(of, language)}
    </time>
  );
}

export function BackToTickets({ onClick }: { onClick: () => void }) {
  const { t } = useLanguage();
  return (
    <Button variant="ghost" icon={ArrowLeft} className="self-start" onClick={onClick}>
      {t('support.back_to_list')}
    </Button>
  );
}
