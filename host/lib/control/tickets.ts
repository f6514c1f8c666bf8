import { postJson } from './client.ts';

/** Instants are ISO 8601 texts, as the service sends them. */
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

/** A reply that can't be read is an empty record, so any of its fields may be missing. */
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
