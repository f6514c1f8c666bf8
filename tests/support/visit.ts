import type { Page } from 'playwright-core';
import { PATIENCE_MS } from './patience.ts';

interface Calls {
  open: number;
  /** The total time during which at least one call was open. */
  ms: number;
}

declare global {
  interface Window {
    calls: Calls;
  }
}

/** Counts the page's calls to the host for `visit`. Loads the page again. */
export async function watchCalls(page: Page) {
  await page.addInitScript(() => {
    const calls = { open: 0, ms: 0 };
    window.calls = calls;
    let since = 0;
    window.WebSocket = class extends WebSocket {
      constructor(address: string | URL, protocols?: string | string[]) {
        super(address, protocols);
        this.addEventListener('message', ({ data }) => {
          const isEvent = typeof data === 'string' && data.startsWith('{"event"');
          if (!isEvent && --calls.open === 0) calls.ms += performance.now() - since;
        });
      }
      override send(message: string) {
        if (calls.open++ === 0) since = performance.now();
        super.send(message);
      }
    };
  });
  await page.reload();
}

/** Resolves when no call is open and nothing shows that it is loading. */
export function visit(page: Page, path: string) {
  return page.evaluate(timeVisit, { path, patienceMs: PATIENCE_MS });
}

async function timeVisit({ path, patienceMs }: { path: string; patienceMs: number }) {
  const QUIET_FRAMES = 15; // one reply can lead to the next call
  const isThere = location.hash.replace(/\?.*/, '') === `#${path}`; // a page may add its tab to the address
  const left = isThere ? null : document.querySelector('main');
  const isAtWork = () =>
    left?.isConnected ||
    window.calls.open > 0 ||
    !document.querySelector('main') ||
    !!document.querySelector('.page-loading, main .loading, main .skeleton');
  const frame = () => new Promise(requestAnimationFrame);

  const [start, callsBefore] = [performance.now(), window.calls.ms];
  location.hash = path;
  let drawn = start;
  for (let quiet = 0; quiet < QUIET_FRAMES; ) {
    await frame();
    quiet = isAtWork() ? 0 : quiet + 1;
    if (performance.now() - start > patienceMs) throw new Error(`${path} hasn't loaded`);
    if (quiet === 2) drawn = performance.now(); // by now the first quiet frame is on the screen
  }
  return { pageMs: Math.round(drawn - start), callsMs: Math.round(window.calls.ms - callsBefore) };
}
