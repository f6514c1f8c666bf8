import type { Vertical } from '../../../db/schema/tenancy.ts';
import { type CallFailure, connect, createBridge, type Events, unwrap } from '../../../host/bridge.ts';
import { hasLostLine, noteLoss, noteWait } from './line.ts';

const channel = openChannel();

/** False where the page was opened by hand instead of by the application. */
export const hasBridge = channel !== null;

let wording: Vertical | undefined;

/** The wording that the window shows: the host refuses what it saves once the centre has switched to another. */
export function speak(vertical: Vertical | undefined) {
  wording = vertical;
}

const LONG_MS = 3000;

/** A small question to the database, for whoever is there. */
const ask = () => api.tenants.getWording();

/** Every operation of the host: `await api.groups.create(input)`. A failed call rejects with a `CallFailure`. */
export const api = createBridge(async (name, value) => {
  if (!channel) throw { message: 'The application is not there', name: 'Error' } satisfies CallFailure;
  const takesLong = setTimeout(noteWait, LONG_MS, ask);
  try {
    return unwrap(await channel.request(name, value, wording));
  } catch (failure) {
    const { code, reason } = failure as CallFailure;
    if (hasLostLine({ code })) noteLoss(ask);
    if (code === 'AUTH_REQUIRED') leaveSession();
    if (reason === 'wording_changed') {
      speak(undefined); // the next attempt is made knowingly
      window.dispatchEvent(new Event('morvelo:wording-changed'));
    }
    throw failure;
  } finally {
    clearTimeout(takesLong);
  }
});

/** Calls back for every event of that name; the result ends the subscription. */
export function subscribe<E extends keyof Events>(event: E, callback: (payload: Events[E]) => void) {
  return channel?.on(event, callback) ?? (() => {});
}

declare global {
  interface Window {
    /** The secret that admits the application's own window. */
    morveloKey?: string;
  }
}

/** A browser that someone opens by hand has the secret from its address, where it mustn't stay to be copied. */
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

/** Leads to the login, once in a page's life. Late enough for the failed call's own message to be seen first. */
export function leaveSession() {
  if (isLeaving) return;
  isLeaving = true;
  setTimeout(() => window.dispatchEvent(new Event('morvelo:auth-expired')), 50);
}
