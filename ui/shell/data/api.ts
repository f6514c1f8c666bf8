import {
  type CallFailure,
  connect,
  createBridge,
  type Events,
  type Handler,
  type OperationName,
  unwrap,
} from '../../../host/bridge.ts';
import { isUnanswered, noteLoss, noteWait } from './line.ts';

const channel = openChannel();

/** False if the page was opened by hand, not by the application. */
export const hasBridge = channel !== null;

const LONG_MS = 3000;

const done = new EventTarget();

/** For what follows these operations, whichever page calls them. Returns a function that ends it. */
export function whenDone<N extends OperationName>(
  names: N[],
  follow: (answer: Awaited<ReturnType<Handler<N>>>) => void,
) {
  const ended = new AbortController();
  for (const name of names)
    done.addEventListener(name, event => follow((event as CustomEvent).detail), { signal: ended.signal });
  return () => ended.abort();
}

/** A small query that shows whether the database answers. It needs no login. */
const ask = () => api.settings.get();

/** Every operation of the host: `await api.groups.create(input)`. A failed call rejects with a `CallFailure`. */
export const api = createBridge(async (name, value) => {
  if (!channel) throw { message: 'The application is not there', name: 'Error' } satisfies CallFailure;
  const takesLong = setTimeout(noteWait, LONG_MS, ask);
  try {
    const answer = unwrap(await channel.request(name, value));
    done.dispatchEvent(new CustomEvent(name, { detail: answer }));
    return answer;
  } catch (failure) {
    const { code, reason } = failure as CallFailure;
    if (isUnanswered({ code, reason })) noteLoss(ask);
    if (code === 'AUTH_REQUIRED') leaveSession();
    throw failure;
  } finally {
    clearTimeout(takesLong);
  }
});

/** Returns a function that ends the subscription. */
export function subscribe<E extends keyof Events>(event: E, callback: (payload: Events[E]) => void) {
  return channel?.on(event, callback) ?? (() => {});
}

declare global {
  interface Window {
    /** The secret with which the application's own window connects to the host. */
    morveloKey?: string;
  }
}

/** A browser that was opened by hand has the secret in its address. It is removed there, so that nobody copies it. */
function openChannel() {
  const page = new URL(location.href);
  for (const name of ['key', 'bridge']) {
    const value = page.searchParams.get(name);
    if (value) sessionStorage.setItem(`morvelo_${name}`, value);
    page.searchParams.delete(name);
  }
  history.replaceState(history.state, '', page);

  const key = window.morveloKey ?? sessionStorage.getItem('morvelo_key');
  if (!key) return null;
  // The development server has a port of its own.
  const port = sessionStorage.getItem('morvelo_bridge') ?? location.port;
  const connection = connect(`ws://127.0.0.1:${port}`, key);
  connection.on('key', lasting => sessionStorage.setItem('morvelo_key', lasting));
  return connection;
}

let isLeaving = false;

/** Opens the login, only once. The delay lets the failed call show its message first. */
export function leaveSession() {
  if (isLeaving) return;
  isLeaving = true;
  setTimeout(() => window.dispatchEvent(new Event('morvelo:auth-expired')), 50);
}
