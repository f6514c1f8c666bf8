import { normalizeEmail } from '../../common/email.ts';
import { deviceIdentifier } from '../lib/control/client.ts';
import { callTicketEndpoint, type SupportTicket, type TicketMessage } from '../lib/control/tickets.ts';
import type { SessionContext } from '../lib/identity/session.ts';
import { tenantIdFor } from '../lib/identity/tenant.ts';
import { asText } from '../lib/input.ts';
import { refused } from '../lib/reasons.ts';
import { register } from '../lib/registry.ts';

/* The control service stores the tickets. Their author is always the signed-in user, whatever the screens send. */

type Tickets = { tickets: SupportTicket[] };
type Input<Field extends string> = Record<Field, string> & { locale?: string };

export const supportOperations = {
  list: (ctx: SessionContext) => callTicketEndpoint<Tickets>('tickets-list', identityFromCtx(ctx)),

  /** Also marks the ticket as read. */
  get(ctx: SessionContext, ticketId: string) {
    type Thread = { ticket: SupportTicket; messages: TicketMessage[] };
    return callTicketEndpoint<Thread>('tickets-get', { ...identityFromCtx(ctx), ticketId });
  },

  create(ctx: SessionContext, input: Input<'subject' | 'body'>) {
    const { machineFingerprint, ...submitter } = identityFromCtx(ctx);
    return callTicketEndpoint<{ ticketId: string }>('tickets-create', {
      ...submitter,
      submitterName: ctx.user.name || null,
      machineFingerprint,
      subject: asText(input?.subject),
      body: asText(input?.body),
      locale: localeOf(input),
    });
  },

  reply(ctx: SessionContext, input: Input<'ticketId' | 'body'>) {
    const reply = { ticketId: input?.ticketId, body: asText(input?.body), locale: localeOf(input) };
    return callTicketEndpoint('tickets-reply', { ...identityFromCtx(ctx), ...reply });
  },

  close(ctx: SessionContext, input: Input<'ticketId'>) {
    const ticket = { ticketId: input?.ticketId, locale: localeOf(input) };
    return callTicketEndpoint('tickets-close', { ...identityFromCtx(ctx), ...ticket });
  },

  /** For the badge in the header, which shows no errors. */
  async getUnreadCount(ctx: SessionContext) {
    const identity = identityFromCtx(ctx);
    try {
      const { tickets } = await callTicketEndpoint<Tickets>('tickets-list', identity);
      return {
        unread: Array.isArray(tickets) ? tickets.filter(ticket => ticket.unreadByCustomer).length : 0,
      };
    } catch (error) {
      console.warn('[support.getUnreadCount]', (error as Error).message);
      return { unread: 0 };
    }
  },
};

export function registerSupportHandlers() {
  register('support', supportOperations);
}

function identityFromCtx(ctx: SessionContext) {
  const tenantId = tenantIdFor(ctx);
  if (!tenantId) throw refused('no_tenant', 'Tenant not active on this device');
  const submitterEmail = normalizeEmail(ctx.user.email);
  if (!submitterEmail) throw refused('invalid_email', 'Signed-in user has no email');
  return { tenantId, submitterEmail, machineFingerprint: deviceIdentifier() };
}

const localeOf = (input?: { locale?: string }) => (input?.locale === 'ar' ? 'ar' : 'en');
