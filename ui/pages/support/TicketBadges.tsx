import type { SupportTicket } from '../../../host/lib/control/tickets.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { StatusBadge } from '../../shell/kit/index.ts';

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
