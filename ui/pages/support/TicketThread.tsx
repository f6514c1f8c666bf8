import { Lock } from 'lucide-react';
import type { SupportTicket, TicketMessage } from '../../../host/lib/control/tickets.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useVisit } from '../../shell/data/list.ts';
import { useAction, useOperation } from '../../shell/data/operations.ts';
import { Button, Card, cx, useConfirm } from '../../shell/kit/index.ts';
import { Pending } from '../../shell/layout/Pending.tsx';
import { Age } from './Age.tsx';
import { BackToTickets } from './BackToTickets.tsx';
import { ReplyBox } from './ReplyBox.tsx';
import { TicketBadges } from './TicketBadges.tsx';

async function loadThread(ticketId: string) {
  const { ticket, messages } = await api.support.get(ticketId);
  if (!ticket) throw new Error('The reply holds no ticket');
  return { ticket, messages: messages ?? [] };
}

export function TicketThread({ ticketId, onBack }: { ticketId: string; onBack: () => void }) {
  const { t, language } = useLanguage();
  const confirm = useConfirm();
  const visit = useVisit();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the header's button, which counts new answers, loads them
  const thread = useOperation(() => loadThread(ticketId), [ticketId, visit], {
    failed: 'support.load_failed',
    silent: true,
    keepPrevious: true,
    loadedOnce: true, // loading marks the answers as read, so somebody must be there
  });
  const { ticket, messages } = thread.data ?? {};
  const isOpen = ticket && ticket.status !== 'closed';

  const close = useAction(() => api.support.close({ ticketId, locale: language }), {
    failed: 'support.close_failed',
    after: thread.reload,
  });
  async function askToClose() {
    const label = t('support.close_ticket');
    if (await confirm({ title: label, confirmText: label, dangerous: true })) await close();
  }

  return (
    <>
      <div className="flex items-center justify-between">
        <BackToTickets onClick={onBack} />
        {isOpen && (
          <Button
            variant="ghost"
            size="sm"
            className="hover:text-danger-ink"
            busy={close.busy}
            onClick={askToClose}
          >
            {t('support.close_ticket')}
          </Button>
        )}
      </div>
      <Pending operation={thread} label={t('support.loading')} />
      {ticket && <TicketCard ticket={ticket} />}
      {messages?.map(message => (
        <Message key={message.id} message={message} />
      ))}
      {ticket && <ReplyBox ticketId={ticketId} isClosed={!isOpen} onSent={thread.reload} />}
      {ticket?.status === 'closed' && (
        <p className="flex items-center justify-center gap-2 py-4 text-ink-2">
          <Lock />
          {t('support.ticket_closed_note')}
        </p>
      )}
    </>
  );
}

function TicketCard({ ticket }: { ticket: SupportTicket }) {
  const { t } = useLanguage();
  return (
    <Card>
      <div className="flex flex-wrap items-center gap-2 text-sm text-ink-2">
        <TicketBadges ticket={ticket} />
        {ticket.status !== 'closed' && <span>· {t(`support.sla_${ticket.priority}`)}</span>}
      </div>
      <h1 className="mt-3 text-xl font-semibold wrap-anywhere">
        <bdi>{ticket.subject}</bdi>
      </h1>
      <Age of={ticket.createdAt} />
    </Card>
  );
}

const SENDERS = {
  customer: { label: 'support.you', look: 'border-line bg-surface' },
  admin: { label: 'support.support_team', look: 'border-transparent bg-primary-soft' },
  system: {
    label: 'support.system',
    look: 'mx-10 border-transparent bg-surface-2 text-sm text-ink-2 italic',
  },
} as const;

function Message({ message: { senderType, body, createdAt } }: { message: TicketMessage }) {
  const { t } = useLanguage();
  const { label, look } = SENDERS[senderType] ?? SENDERS.admin;
  return (
    <article className={cx('rounded-lg border px-4 py-3', look)}>
      <header className="mb-1 flex items-baseline justify-between gap-3">
        <b className="font-semibold">{t(label)}</b>
        <Age of={createdAt} />
      </header>
      <p className="whitespace-pre-wrap wrap-anywhere" dir="auto">
        {body}
      </p>
    </article>
  );
}
