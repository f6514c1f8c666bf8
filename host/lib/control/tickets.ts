import { postJson } from './client.ts';

export interface SupportTicket {
  id: string;
  subject: string;
  priority: 'standard' | 'priority' | 'premium';
  status: 'open' | 'resolved' | 'closed';
  lastActivityAt: string;
  createdAt: string;
  unreadByCustomer: boolean;
}

export interface TicketMessage {
  id: string;
  senderType: 'customer' | 'admin' | 'system';
  body: string;
  createdAt: string;
}

/** Any field may be missing: an unreadable reply becomes an empty record. */
export async function callTicketEndpoint<T extends object>(
  name: `tickets-${string}`,
  body: object,
): Promise<Partial<T>> {
  const reply = await postJson<T>(name, body, {
    timeoutMs: 15_000,
    unexplained: status => ({ code: 'TICKET_REQUEST_FAILED', message: `Request failed (${status})` }),
  });
  return reply ?? {};
}
