/*
 * Runs a local HTTP server that imitates a WhatsApp gateway: it reports the phone's state, checks
 * numbers and takes messages. Each request passes the limit on simultaneous calls first and is
 * then routed by its path. Only calls that send a message can meet a fault or a test's answer.
 * Messages that get through are kept in a list the caller can read, and the caller can change the
 * phone's state while the server runs.
 */
import type { IncomingMessage } from 'node:http';
import { text } from 'node:stream/consumers';
import { setTimeout as sleep } from 'node:timers/promises';
import { createFaults, IDLE_TIMEOUT_MS, USUAL_LIMIT } from './faults.ts';
import type { StandInOptions } from './index.ts';
import { type Reply, serveJson } from './listen.ts';

interface ChatMessage {
  instanceId: string;
  token: string;
  to: string;
  body: string;
  priority: string;
}

/** Long enough for simultaneous calls to overlap, so that the limit applies. */
const SERVED_IN_MS = 20;
const TOO_MANY: Reply = { status: 429, body: { error: 'Too many requests' } };

/**
 * A function gets the parsed message and can return undefined to let the gateway accept it as
 * usual.
 */
type Answerer = Reply | ((message: ChatMessage) => Reply | undefined | Promise<Reply | undefined>);

/** Accepts every instance and token, and keeps the messages instead of delivering them. */
export async function startWhatsApp({ print, fault }: StandInOptions) {
  const messages: ChatMessage[] = [];
  const phone = { state: 'authenticated', strangers: [] as string[] };
  /** The answers about numbers, which the real gateway keeps for three days. */
  const checked = new Map<string, string>();
  const faults = createFaults(fault);
  let answerer: Answerer | null = null;
  let limit = USUAL_LIMIT;
  let calls = 0;

  async function answer(request: IncomingMessage): Promise<Reply> {
    try {
      // Refused calls are counted too while they last, and `finally` takes each one off again,
      // even after an error. With a limit of 2, the third of three simultaneous calls gets the
      // 429.
      if (++calls > limit) return TOO_MANY;
      await sleep(SERVED_IN_MS);
      // Without `await` here, `finally` would run before the call is finished, and the limit would
      // hardly apply.
      return await take(request);
    } finally {
      calls--;
    }
  }

  async function take(request: IncomingMessage): Promise<Reply> {
    const { pathname, searchParams } = new URL(request.url ?? '', 'http://gateway');
    if (pathname.endsWith('/instance/status'))
      return { body: { status: { accountStatus: { status: phone.state } } } };
    if (pathname.endsWith('/contacts/check')) {
      const chatId = searchParams.get('chatId') ?? '';
      const isStranger = phone.strangers.some(number => chatId === `${number}@c.us`);
      // The first answer about a number stays, even if `strangers` changes later, until a call
      // asks with `nocache=true`.
      if (!checked.has(chatId) || searchParams.get('nocache') === 'true')
        checked.set(chatId, isStranger ? 'invalid' : 'valid');
      return { body: { status: checked.get(chatId), chatId } };
    }
    const instance = /^\/([^/]+)\/messages\/chat$/.exec(pathname)?.[1];
    if (request.method !== 'POST' || !instance) return { status: 404, body: { error: 'No such call' } };
    // Taken before the form is read, so an incomplete message counts towards the faults as well.
    const fault = faults.next();
    if (fault === 'refuses') return TOO_MANY;
    if (fault === 'resets') {
      request.socket.resetAndDestroy();
      // Only completes the type; the connection is gone, so this reply doesn't reach the client.
      return {};
    }
    const isForm = request.headers['content-type']?.startsWith('application/x-www-form-urlencoded');
    const form = new URLSearchParams(isForm ? await text(request) : '');
    const { token, to, body, priority = '' } = Object.fromEntries(form);
    // Sent with status 200, as no status is given. A client has to look at the body to notice the
    // error.
    if (!token || !to || !body) return { body: { error: 'token, to and body are required' } };

    const message = { instanceId: decodeURIComponent(instance), token, to, body, priority };
    // A test's answer comes after the form's check and before the message is kept, so a replaced
    // message isn't in the list.
    const reply = typeof answerer === 'function' ? await answerer(message) : answerer;
    if (reply) return reply;
    print?.(`WhatsApp to ${to}:\n${body}`);
    // `push` returns the new length, so the ids count from 1.
    const id = messages.push(message);
    // The message is already kept when the connection breaks, so the client sees a failure for a
    // message that arrived. Until then the call takes up one place of the limit.
    if (fault === 'hangs') {
      await sleep(IDLE_TIMEOUT_MS);
      request.socket.destroy();
    }
    return { body: { sent: 'true', message: 'ok', id } };
  }

  const { url, stop } = await serveJson(answer);

  return {
    url,
    /** Only the accepted ones. */
    messages,
    /** The centre's: `authenticated`, or `qr` if it isn't linked any more. `strangers` are numbers without WhatsApp. */
    phone,
    /** Replaces the gateway's answers to messages. Null brings back its own. */
    answer(reply: Answerer | null) {
      answerer = reply;
    },
    behave: faults.behave,
    /** Refuses further simultaneous calls for now. */
    limit(side = USUAL_LIMIT) {
      limit = side;
    },
    settings: { WHATSAPP_GATEWAY_URL: url },
    records: {
      whatsapp_integration: {
        enabled: true,
        provider: 'ultramsg',
        instanceId: 'instance1001',
        token: 'any-token',
        senderPhone: '+201001234567',
        events: { lesson_cancelled: true, lesson_rescheduled: true },
      },
    },
    stop,
  };
}
