import { LifeBuoy, Plus } from 'lucide-react';
import type { SupportTicket } from '../../../host/lib/control/tickets.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { Button, Card, EmptyState, PageHeader } from '../../shell/kit/index.ts';
import { type Load, Pending } from '../../shell/layout/Pending.tsx';
import { Age } from './Age.tsx';
import { TicketBadges } from './TicketBadges.tsx';

interface TicketListProps {
  load: Load & { data?: SupportTicket[] };
  onNew: () => void;
  onOpen: (ticketId: string) => void;
}

export function TicketList({ load, onNew, onOpen }: TicketListProps) {
  const { t } = useLanguage();
  const newTicket = (
    <Button variant="primary" icon={Plus} onClick={onNew}>
      {t('support.new_ticket')}
    </Button>
  );

  function content() {
    const tickets = load.data;
    if (!tickets || (load.error && tickets.length === 0)) return null;
    return (
      <Card flush>
        {tickets.length === 0 && (
          <EmptyState
            icon={LifeBuoy}
            title={t('support.no_tickets')}
            description={t('support.open_first')}
            action={newTicket}
          />
        )}
        <ul className="divide-y divide-line">
          {tickets.map(ticket => (
            <li key={ticket.id}>
              <TicketRow ticket={ticket} onClick={() => onOpen(ticket.id)} />
            </li>
          ))}
        </ul>
      </Card>
    );
  }

  return (
    <>
      <PageHeader
        icon={LifeBuoy}
        title={t('support.page_title')}
        subtitle={t('support.page_subtitle')}
        actions={newTicket}
      />
      <Pending operation={load} label={t('support.loading')} />
      {content()}
    </>
  );
}

function TicketRow({ ticket, onClick }: { ticket: SupportTicket; onClick: () => void }) {
  const { t } = useLanguage();
  return (
    <button
      type="button"
      className="flex min-h-14 w-full py-1 items-center gap-3 px-4 text-start -outline-offset-2 hover:bg-hover"
      onClick={onClick}
    >
      <span className="flex w-2 shrink-0">
        {ticket.unreadByCustomer && (
          <span className="dot tone-danger" role="img" aria-label={t('header.tab_unread')} />
        )}
      </span>
      <span className="flex min-w-42 shrink-0 gap-2">
        <TicketBadges ticket={ticket} />
      </span>
      <span className="line-clamp-2 flex-1 font-medium wrap-anywhere" dir="auto">
        {ticket.subject}
      </span>
      <Age of={ticket.lastActivityAt} />
    </button>
  );
}
