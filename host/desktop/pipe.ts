import { EventEmitter } from 'node:events';
import type { Readable, Writable } from 'node:stream';

const ENDED = 'the browser that shows the window has ended';

export type Pipe = ReturnType<typeof connectPipe>;

/** The browser's debugging protocol: JSON texts, each followed by a zero byte. */
export function connectPipe(output: Writable, input: Readable) {
  const calls = new Map<number, PromiseWithResolvers<unknown>>();
  const events = new EventEmitter();
  let lastId = 0;
  let rest = '';

  input.setEncoding('utf8');
  input.on('data', (text: string) => {
    const messages = (rest + text).split('\0');
    rest = messages.pop() ?? '';
    for (const message of messages) receive(JSON.parse(message));
  });
  input.on('close', () => {
    for (const call of calls.values()) call.reject(new Error(ENDED));
    calls.clear();
  });
  output.on('error', () => {}); // the browser has ended: `close` rejects the open calls

  function receive({ id, method, params, result, error }: Message) {
    if (id === undefined) return events.emit(method, params);
    const call = calls.get(id);
    calls.delete(id);
    if (error) call?.reject(new Error(error.message));
    else call?.resolve(result);
  }

  return {
    /** With a `sessionId` the call goes to a page, else to the browser itself. */
    send<Result>(method: string, params: object = {}, sessionId?: string) {
      const call = Promise.withResolvers<unknown>();
      if (input.destroyed) call.reject(new Error(ENDED));
      else calls.set(++lastId, call);
      output.write(`${JSON.stringify({ id: lastId, method, params, sessionId })}\0`);
      return call.promise as Promise<Result>;
    },
    on<Params>(event: string, listener: (params: Params) => void) {
      events.on(event, listener);
    },
  };
}

interface Message {
  id?: number;
  method: string;
  params: unknown;
  result?: unknown;
  error?: { message: string };
}
