import { useState } from 'react';
import { api } from '../../shell/data/api.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { NewTicketForm } from './NewTicketForm.tsx';
import { TicketList } from './TicketList.tsx';
import { TicketThread } from './TicketThread.tsx';

export default function SupportPage() {
  const [view, setView] = useState<'list' | { ticketId?: string }>('list');
  const tickets = useOperation(async () => (await api.support.list()).tickets ?? [], [], {
    failed: 'support.load_failed',
    silent: true,
  });

  function reloadAndShow(next: typeof view) {
    tickets.reload();
    setView(next);
  }

  if (view === 'list') {
    return <TicketList load={tickets} onNew={() => setView({})} onOpen={ticketId => setView({ ticketId })} />;
  }
  return (
    <div className="mx-auto flex w-full max-w-3xl flex-col gap-4">
      {view.ticketId ? (
        <TicketThread key={view.ticketId} ticketId={view.ticketId} onBack={() => reloadAndShow('list')} />
      ) : (
        <NewTicketForm onBack={() => setView('list')} onCreated={ticketId => reloadAndShow({ ticketId })} />
      )}
    </div>
  );
}
