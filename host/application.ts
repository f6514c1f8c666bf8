import { setDefaultResultOrder } from 'node:dns';
import { setDefaultAutoSelectFamilyAttemptTimeout } from 'node:net';
import { uptime } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { setSteadyClock, whenClockIsCorrected } from '../common/clock.ts';
import { getPool, resetPool } from '../db/client.ts';
import { bootWithinTimeout, startBackgroundWork } from './boot.ts';
import type { AppWindow, KeyPress } from './desktop/index.ts';
import { registerAllHandlers } from './handlers/index.ts';
import { pruneOldActivity } from './lib/activity.ts';
import { startDesktopPushPolling, stopDesktopPushPolling } from './lib/desktop-push/polling.ts';
import { desktop } from './lib/installation/desktop.ts';
import { operationsDone } from './lib/under-way.ts';
import type { Port } from './port.ts';
import { type Server, startServer } from './server.ts';
import { followWallClock } from './time-zone.ts';

const root = join(import.meta.dirname, '..');
const development = process.env.MORVELO_MODE === 'development';

/** A hundred families can be told in it. */
const LAST_OPERATIONS_MS = 120_000;

let isEnding = false;
let window: AppWindow | undefined;
/** On macOS, while the application runs without its window. */
let reopenWindow: (() => Promise<void>) | undefined;

export async function focusWindow() {
  const reopen = reopenWindow;
  reopenWindow = undefined;
  await (reopen ? reopen() : window?.focus());
}

export async function run(port: Port, { windowless }: { windowless: boolean }) {
  setSteadyClock(() => uptime() * 1000);
  whenClockIsCorrected(ms => followWallClock(ms) && desktop.followTimeZone());
  // Many computers have an IPv6 address that leads nowhere, and on a slow line the usual 250 ms reach no address.
  setDefaultResultOrder('ipv4first');
  setDefaultAutoSelectFamilyAttemptTimeout(2500);
  registerAllHandlers();
  const booted = bootWithinTimeout();
  const server = startServer(port, {
    screens: join(root, 'dist/ui'),
    booted,
    developmentOrigin: development ? `http://localhost:${process.env.MORVELO_DEV_PORT || 5173}` : undefined,
  });
  // The boot step waits for the network and the page for the processor: they go side by side.
  await Promise.all([windowless || showWindow(server, booted), booted]);
  void pruneOldActivity();
  startBackgroundWork(server);
  process.once('SIGTERM', () => quit(server));
  const news = { ready: true, origin: server.origin, url: windowless ? server.createOneTimeUrl() : null };
  process.once('disconnect', () => quit(server)); // whoever started the host has ended
  if (process.connected) process.send?.(news);
}

async function showWindow(server: Server, booted: Promise<void>) {
  window = await desktop.openWindow({
    url: server.pageUrl,
    globals: { morveloKey: server.windowKey },
    width: 1400,
    height: 900,
    showAfter: booted,
    inspector: development && process.env.OPEN_DEVTOOLS === '1',
    isInternal: url => isInternal(url, server.origin),
    onBlocked(url) {
      console.warn('[security] blocked in-app navigation to', url);
      if (/^https?:\/\//i.test(url))
        desktop.openExternal(url).catch(error => console.error('[security]', error));
    },
    interceptKey: key => (development ? 'page' : interceptKey(key)),
    onClosed: () => quit(server),
    onLeft() {
      stopDesktopPushPolling();
      resetPool();
      reopenWindow = () => showWindow(server, booted);
    },
    onWantedBack: focusWindow,
  });
  // Without a window nothing could be shown, and the entries would count as seen all the same.
  startDesktopPushPolling({ window, navigate: link => server.push('desktopPush.onNavigate', { link }) });
}

function isInternal(url: string, origin: string) {
  if (!URL.canParse(url)) return false;
  const { origin: target, hostname } = new URL(url);
  return target === origin || (development && hostname === 'localhost');
}

/** The application is no web page: reloading and inspecting it by accident must not happen. */
function interceptKey({ key, ctrl, shift, alt }: KeyPress) {
  const name = key.toLowerCase();
  if (ctrl && shift && alt && name === 'i') return 'inspector';
  const inspects = name === 'f12' || (ctrl && shift && ['i', 'j', 'c'].includes(name));
  const reloads = name === 'f5' || (ctrl && name === 'r');
  return inspects || reloads ? 'swallow' : 'page';
}

/**
 * The window goes first, and with it all that the next launch needs: the lock and the port. What was asked for
 * before is still done, or half of the families would not hear of a cancelled lesson.
 */
async function quit(server: Server) {
  if (isEnding) return;
  isEnding = true;
  stopDesktopPushPolling();
  await desktop.close();
  await Promise.race([server.close().then(operationsDone), wait(LAST_OPERATIONS_MS)]);
  await Promise.race([endPool(), wait(2000)]);
  process.exit(0);
}

async function endPool() {
  try {
    await getPool().end();
  } catch {
    // Without a database there is nothing to end.
  }
}
