/*
 * Answers the calls about support tickets straight from the database, and plays the desk's side
 * too. Opening a ticket or replying stores the customer's message and then a fixed answer; closing
 * stores only a notice. Existing tickets are reached through a filter on tenant and submitter, so
 * a request finds only the tickets that match both.
 */
import { and, desc, eq } from 'drizzle-orm';
import { type Database, schema } from '../../db/client.ts';
import { type Body, type Calls, Refusal } from './calls.ts';

const { supportTickets: tickets, supportTicketMessages: messages } = schema;

const DESK = { senderEmail: 'support@morvelo.example', senderName: 'Morvelo Support' };
const DESK_SAYS = {
  received: {
    ar: 'أهلاً بيك، رسالتك وصلتنا وبنراجعها دلوقتي. هنرجعلك في أقرب وقت.',
    en: 'Thanks for writing. We are looking into it and will be back with you shortly.',
  },
  closed: { ar: 'التذكرة اتقفلت بناءً على طلبك.', en: 'The ticket was closed at your request.' },
};

/** The maker's support desk. Every message is answered at once. */
export function ticketCalls(db: Database): Calls {
  const ofSubmitter = ({ tenantId = '', submitterEmail = '' }: Body) =>
    and(eq(tickets.tenantId, tenantId), eq(tickets.submitterEmail, submitterEmail));

  // Updates and looks up in one step. If no row comes back, the ticket doesn't exist or belongs to
  // someone else, and both give the same 404. Callers await it before they write messages, so a
  // refused request leaves none behind.
  async function change(request: Body, changes: Partial<typeof tickets.$inferInsert>) {
    const own = and(ofSubmitter(request), eq(tickets.id, request.ticketId ?? ''));
    const [ticket] = await db.update(tickets).set(changes).where(own).returning();
    if (!ticket) throw new Refusal(404, 'TICKET_NOT_FOUND', 'There is no such ticket');
    return ticket;
  }

  function answer(
    ticketId: string,
    senderType: 'admin' | 'system',
    what: keyof typeof DESK_SAYS,
    { locale }: Body,
  ) {
    // Any locale but `ar`, or none, gets the English text.
    const body = DESK_SAYS[what][locale === 'ar' ? 'ar' : 'en'];
    return db.insert(messages).values({ ticketId, senderType, body, ...DESK });
  }

  async function receive(ticketId: string, request: Body) {
    const { submitterEmail: senderEmail = '', body = '' } = request;
    // Awaited so that the customer's message is stored before the desk's answer to it.
    await db.insert(messages).values({ ticketId, senderType: 'customer', senderEmail, body });
    await answer(ticketId, 'admin', 'received', request);
  }

  return {
    async 'tickets-list'(request) {
      return {
        tickets: await db
          .select()
          .from(tickets)
          .where(ofSubmitter(request))
          .orderBy(desc(tickets.lastActivityAt)),
      };
    },

    async 'tickets-get'(request) {
      // Opening a ticket marks it as read. The returned row already has the new value.
      const ticket = await change(request, { unreadByCustomer: false });
      return {
        ticket,
        messages: await db
          .select()
          .from(messages)
          .where(eq(messages.ticketId, ticket.id))
          .orderBy(messages.createdAt),
      };
    },

    async 'tickets-create'(request) {
      const { tenantId = '', submitterEmail = '', submitterName, subject, body } = request;
      // The text is checked here although it goes into the other table, so that no ticket is
      // stored without a first message.
      if (!subject || !body) throw new Refusal(400, 'INVALID_TICKET', 'A ticket needs a subject and a text');
      const ticketId = crypto.randomUUID();
      // The ticket is inserted before its messages, which refer to its id. It starts as unread
      // because the desk's answer follows at once.
      await db
        .insert(tickets)
        .values({ id: ticketId, tenantId, submitterEmail, submitterName, subject, unreadByCustomer: true });
      await receive(ticketId, request);
      return { ticketId };
    },

    async 'tickets-reply'(request) {
      // A reply also reopens a closed ticket, moves it to the top of the list, and marks it as
      // unread for the desk's answer.
      const { id } = await change(request, {
        status: 'open',
        lastActivityAt: new Date(),
        unreadByCustomer: true,
      });
      await receive(id, request);
      return {};
    },

    async 'tickets-close'(request) {
      const { id } = await change(request, {
        status: 'closed',
        lastActivityAt: new Date(),
        closedAt: new Date(),
      });
      await answer(id, 'system', 'closed', request);
      return {};
    },
  };
}
