import type { AppWindow } from '../../desktop/index.ts';
import { notificationsUnreadRemote, type UnreadNotice } from '../control/client.ts';
import { getCurrentSession } from '../identity/session.ts';
import { tenantIdFor } from '../identity/tenant.ts';
import { desktop } from '../installation/desktop.ts';
import { IDLE_PAUSE_SECONDS, type IdleState, shouldPollNow, TICK_MS } from './policy.ts';
import { getDesktopPushPrefs, writePrefs } from './prefs.ts';
import { resolveNotification } from './texts.ts';

const FIRST_POLL_DELAY_MS = 5000;

/** What a click on a notification opens. */
interface Target {
  window: Pick<AppWindow, 'focus' | 'hasFocus'>;
  navigate(link: string): void;
}

let timer: NodeJS.Timeout | undefined;
let inFlight = false;
let lastPollMs = 0;

export function startDesktopPushPolling(target: Target) {
  if (timer) return;
  function poll(occasion: 'initial' | 'interval') {
    lastPollMs = performance.now();
    pollOnce(target).catch(error => console.error(`[desktop-push] ${occasion} poll error:`, error));
  }
  setTimeout(poll, FIRST_POLL_DELAY_MS, 'initial');
  timer = setInterval(() => {
    const focused = target.window.hasFocus();
    if (shouldPollNow({ nowMs: performance.now(), lastPollMs, idleState: currentIdleState(), focused }))
      poll('interval');
  }, TICK_MS);
}

export function stopDesktopPushPolling() {
  clearInterval(timer);
  timer = undefined;
}

function currentIdleState(): IdleState {
  try {
    if (desktop.isScreenLocked()) return 'locked';
    return desktop.idleSeconds() >= IDLE_PAUSE_SECONDS ? 'idle' : 'active';
  } catch {
    return 'unknown';
  }
}

export async function pollOnce(target: Target) {
  const { enabled, cursorMs } = getDesktopPushPrefs();
  const session = getCurrentSession();
  const tenantId = tenantIdFor(session);
  if (inFlight || !enabled || !tenantId || !session) return;

  inFlight = true;
  try {
    const reply = await notificationsUnreadRemote({ tenantId, userId: session.user.id, sinceMs: cursorMs });
    if (getCurrentSession() !== session) return; // another user may have signed in meanwhile
    const newestFirst = Array.isArray(reply?.rows) ? reply.rows : [];
    for (const entry of newestFirst.toReversed()) showToast(entry, target);
    const serverTimeMs = Number(reply?.serverTimeMs);
    if (serverTimeMs > 0) writePrefs({ cursorMs: serverTimeMs });
  } catch (error) {
    console.warn('[desktop-push] poll failed:', (error as Error).message);
  } finally {
    inFlight = false;
  }
}

function showToast(entry: UnreadNotice, { window, navigate }: Target) {
  const { title, body } = resolveNotification(entry, getDesktopPushPrefs().lang);
  desktop.showNotification({
    title: title || desktop.name,
    body,
    async onClick() {
      await window.focus();
      if (entry.link) navigate(entry.link);
    },
  });
}
