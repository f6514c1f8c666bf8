import { correctClock } from '../common/clock.ts';
import type { ErrorReply } from './lib/errors.ts';
import type { SessionContext } from './lib/identity/session.ts';
import type { UpdateState } from './lib/installation/updater.ts';
import type { Operations } from './operations.ts';
import { type PACKING, packArguments } from './packing.ts';
import { pack, unpack } from './wire.ts';

/** Sent by the host without a request. */
export type Events = {
  'desktopPush.onNavigate': { link: string };
  'updates.onStatus': UpdateState;
};

type Fn = (...args: any[]) => any;
type Rule<G, M> = G extends keyof typeof PACKING
  ? M extends keyof (typeof PACKING)[G]
    ? (typeof PACKING)[G][M]
    : undefined
  : undefined;
type Input<F extends Fn> = Parameters<F> extends [SessionContext, ...infer A] ? A : Parameters<F>;
/** The fields `K` of the record `R` as arguments. Optional ones at the end may be left out. */
type Spread<R, K> = K extends readonly [infer First extends keyof R, ...infer Rest]
  ? Record<never, never> extends Pick<R, K[number] & keyof R>
    ? [R[First]?, ...Spread<R, Rest>]
    : [R[First], ...Spread<R, Rest>]
  : K extends readonly []
    ? []
    : [fieldThatTheHandlerLacks: never];
type Arguments<F extends Fn, R> = R extends Fn
  ? Parameters<R>
  : R extends readonly unknown[]
    ? Spread<NonNullable<Input<F>[0]>, R>
    : R extends object
      ? Partial<Input<F>>
      : Input<F>;
type Method<F, R> = F extends Fn
  ? (R extends undefined ? Unpacked : unknown) &
      ((...args: Arguments<F, R>) => Promise<Awaited<ReturnType<F>>>)
  : never;
/** Matches no call. The compiler shows its text when a method without a packing rule gets several arguments. */
type Unpacked = (first: unknown, second: 'several arguments need a line in host/packing.ts') => never;

// A plain `in keyof`: with `& string` added, "Go to definition" no longer reaches the handler.
export type Api = {
  [G in keyof Operations]: { [M in keyof Operations[G]]: Method<Operations[G][M], Rule<G, M>> };
};
export type OperationName = {
  [G in keyof Operations]: `${G}.${keyof Operations[G] & string}`;
}[keyof Operations];
export type Handler<N extends OperationName> = N extends `${infer G extends keyof Operations}.${infer M}`
  ? M extends keyof Operations[G]
    ? Operations[G][M]
    : never
  : never;

/** Failed calls reject with this. */
export interface CallFailure {
  message: string;
  code?: string;
  name: string;
  details?: unknown;
  /** The key in `errors.json` of the text that tells the user why. */
  reason?: string;
}

/** `send` sends one request and resolves with its reply. */
export function createBridge(send: (name: string, value: unknown) => Promise<unknown>): Api {
  const lookup = <T>(get: (key: string) => T) =>
    new Proxy({}, { get: (_, key) => (typeof key === 'string' ? get(key) : undefined) });
  return lookup(group =>
    lookup(
      method =>
        (...args: unknown[]) =>
          send(`${group}.${method}`, packArguments(group, method, args)),
    ),
  ) as Api;
}

/** Returns the reply, or throws a `CallFailure` if it is an error. */
export function unwrap(reply: unknown): unknown {
  const error = reply as ErrorReply | null | undefined;
  if (typeof error !== 'object' || error?.__error !== true) return reply;
  throw {
    message: error.message || 'Unknown error',
    ...(error.code !== undefined && { code: error.code }),
    name: error.name ?? 'Error',
    ...(error.details !== undefined && { details: error.details }),
    ...(error.reason && { reason: error.reason }),
  } satisfies CallFailure;
}

export interface Connection {
  /** Also resolves if the reply is an error. */
  request(name: string, value: unknown): Promise<unknown>;
  /** Returns a function that ends the subscription. */
  on(event: string, callback: (payload: any) => void): () => void;
  close(): void;
}

const REOPEN_MS = 2000;

interface Call {
  /** The host may have made the change: if it were reported as failed, the user would make it twice. */
  isSent: boolean;
  resolve(reply: unknown): void;
  reject(failure: CallFailure): void;
}

const lostConnection = ({ isSent }: { isSent: boolean }): CallFailure => ({
  message: 'The connection to the application was lost',
  name: 'Error',
  code: isSent ? 'OUTCOME_UNKNOWN' : 'CONNECTION_LOST',
});

/**
 * Requests wait until the channel is open. If it is lost (the computer slept), running calls fail and aren't repeated,
 * because the host may have carried them out. A new channel is opened by the next call, or by a timer.
 */
export function connect(address: string, firstKey: string): Connection {
  const pending = new Map<number, Call>();
  const subscribers = new Map<string, Set<(payload: any) => void>>();
  let key = firstKey;
  let lastId = 0;
  let ended = false;
  let reopening: ReturnType<typeof setTimeout> | undefined;
  let channel: WebSocket | null = open();

  function open() {
    clearTimeout(reopening);
    const socket = new WebSocket(address, ['morvelo', key]);
    socket.binaryType = 'arraybuffer';
    socket.addEventListener('message', receive);
    socket.addEventListener('close', lose);
    return socket;
  }

  function receive({ data }: MessageEvent) {
    const message = unpack(typeof data === 'string' ? data : new Uint8Array(data)) as Record<string, any>;
    const { id, reply, clockCorrection, event, payload } = message;
    if (event === 'key') key = payload; // the first key works only once
    if (event) for (const callback of subscribers.get(event) ?? []) callback(payload);
    else {
      correctClock(clockCorrection);
      pending.get(id)?.resolve(reply);
      pending.delete(id);
    }
  }

  function lose() {
    channel = null;
    for (const call of pending.values()) call.reject(lostConnection(call));
    pending.clear();
    if (ended) return;
    reopening = setTimeout(() => {
      channel = open();
    }, REOPEN_MS);
  }

  return {
    request(name, value) {
      if (ended) return Promise.reject(lostConnection({ isSent: false }));
      const id = ++lastId;
      const message = pack({ id, name, value }); // not a list, in which `undefined` would arrive as null
      channel ??= open();
      const socket = channel;
      return new Promise((resolve, reject) => {
        const call: Call = { isSent: false, resolve, reject };
        pending.set(id, call);
        const send = () => {
          call.isSent = true;
          socket.send(message);
        };
        if (socket.readyState === WebSocket.OPEN) send();
        else socket.addEventListener('open', send, { once: true });
      });
    },
    on(event, callback) {
      const callbacks = subscribers.get(event) ?? new Set();
      subscribers.set(event, callbacks.add(callback));
      return () => callbacks.delete(callback);
    },
    close() {
      ended = true;
      clearTimeout(reopening);
      channel?.close();
    },
  };
}
