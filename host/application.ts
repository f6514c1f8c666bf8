import { setDefaultResultOrder } from 'node:dns';
import { setDefaultAutoSelectFamilyAttemptTimeout } from 'node:net';
import { uptime } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { setSteadyClock } from '../common/clock.ts';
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

const root = join(import.meta.dirname, '..');
const development = process.env.MORVELO_MODE === 'development';

/** How long quitting waits for running operations, such as messages to a hundred families. */
const LAST_OPERATIONS_MS = 120_000;

let isEnding = false;
let window: AppWindow | undefined;
/** Set on macOS while the application runs without a window. */
let reopenWindow: (() => Promise<void>) | undefined;

export async function focusWindow() {
  const reopen = reopenWindow;
  reopenWindow = undefined;
  await (reopen ? reopen() : window?.focus());
}

export async function run(port: Port, { windowless }: { windowless: boolean }) {
  setSteadyClock(() => uptime() * 1000);
  // On many computers IPv6 doesn't work, and on a slow line the usual 250 ms aren't enough to connect.
  setDefaultResultOrder('ipv4first');
  setDefaultAutoSelectFamilyAttemptTimeout(2500);
  registerAllHandlers();
  const booted = bootWithinTimeout();
  const server = startServer(port, {
    screens: join(root, 'dist/ui'),
    booted,
    developmentOrigin: development ? `http://localhost:${process.env.MORVELO_DEV_PORT || 5173}` : undefined,
  });
  // At the same time: the boot step waits for the network, the page for the processor.
  await Promise.all([windowless || showWindow(server, booted), booted]);
  void pruneOldActivity();
  startBackgroundWork(server);
  process.once('SIGTERM', () => quit(server));
  const news = { ready: true, origin: server.origin, url: windowless ? server.createOneTimeUrl() : null };
  process.once('disconnect', () => quit(server)); // the program that started the host has ended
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
    onClosedOnMac() {
      stopDesktopPushPolling();
      resetPool();
      reopenWindow = () => showWindow(server, booted);
    },
    onReopenOnMac: focusWindow,
  });
  // Only with a window: without one, notifications would be marked as seen although nobody saw them.
  startDesktopPushPolling({ window, navigate: link => server.push('desktopPush.onNavigate', { link }) });
}

function isInternal(url: string, origin: string) {
  if (!URL.canParse(url)) return false;
  const { origin: target, hostname } = new URL(url);
  return target === origin || (development && hostname === 'localhost');
}

/** Keeps users from reloading or inspecting the page by accident. */
function interceptKey({ key, ctrl, shift, alt }: KeyPress) {
  const name = key.toLowerCase();
  if (ctrl && shift && alt && name === 'i') return 'inspector';
  const inspects = name === 'f12' || (ctrl && shift && ['i', 'j', 'c'].includes(name));
  const reloads = name === 'f5' || (ctrl && name === 'r');
  return inspects || reloads ? 'swallow' : 'page';
}

/**
 * Releases the lock and the port first, so that the application can be started again at once. Then it waits for running
 * operations: otherwise only half of the families might hear of a cancelled lesson.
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
    // There is no pool without a database address.
  }
}
