import type { IncomingMessage } from 'node:http';
import { text } from 'node:stream/consumers';
import type { Place } from './index.ts';
import { type Reply, serveJson } from './listen.ts';

interface ChatMessage {
  instanceId: string;
  token: string;
  to: string;
  body: string;
  priority: string;
}

type Answerer = Reply | ((message: ChatMessage) => Reply | undefined | Promise<Reply | undefined>);

/** A WhatsApp gateway that accepts every instance and token, and keeps what it gets instead of delivering it. */
export async function startWhatsApp({ print }: Place) {
  const messages: ChatMessage[] = [];
  let answerer: Answerer | null = null;

  async function answer(request: IncomingMessage): Promise<Reply> {
    const instance = /^\/([^/]+)\/messages\/chat$/.exec(request.url ?? '')?.[1];
    if (request.method !== 'POST' || !instance) return { status: 404, body: { error: 'No such call' } };
    const isForm = request.headers['content-type']?.startsWith('application/x-www-form-urlencoded');
    const form = new URLSearchParams(isForm ? await text(request) : '');
    const { token, to, body, priority = '' } = Object.fromEntries(form);
    if (!token || !to || !body) return { body: { error: 'token, to and body are required' } };

    const message = { instanceId: decodeURIComponent(instance), token, to, body, priority };
    const reply = typeof answerer === 'function' ? await answerer(message) : answerer;
    if (reply) return reply;
    print?.(`WhatsApp to ${to}:\n${body}`);
    return { body: { sent: 'true', message: 'ok', id: messages.push(message) } };
  }

  const { url, stop } = await serveJson(answer);

  return {
    url,
    /** Those that it accepted. */
    messages,
    /** Answers in the gateway's place; with null it answers as usual again. */
    answer(reply: Answerer | null) {
      answerer = reply;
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
