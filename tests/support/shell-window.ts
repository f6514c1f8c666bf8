import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, vi } from 'vitest';
import { startBrowser } from '../../host/desktop/browser.ts';
import { openWindow } from '../../host/desktop/window.ts';
import type { Host } from './host.ts';
import { PATIENCE_MS } from './patience.ts';

/** Opens the application's own window, for tests of how it works together with the screens. */
export async function openShellWindow(host: Host) {
  vi.stubEnv('DISPLAY', '').stubEnv('WAYLAND_DISPLAY', '');
  const profile = await mkdtemp(join(tmpdir(), 'morvelo-profile-'));
  onTestFinished(() => rm(profile, { recursive: true, force: true, maxRetries: 5 }));
  const morveloKey = new URL(host.pageUrl).searchParams.get('key') as string;

  const browser = await startBrowser({ name: 'Test', profile });
  onTestFinished(browser.close);
  const onClosed = vi.fn();
  const window = await openWindow(browser, {
    url: `${host.origin}/`,
    globals: { morveloKey },
    width: 1400,
    height: 900,
    isInternal: () => true,
    onBlocked() {},
    interceptKey: () => 'page',
    onClosed,
    onClosedOnMac: onClosed,
    onReopenOnMac() {},
  });

  async function evaluate(expression: string) {
    const { result } = await browser.sendPage<{ result: { value: unknown } }>('Runtime.evaluate', {
      expression,
      userGesture: true,
    });
    return result.value;
  }
  async function open(path: string) {
    await evaluate(`localStorage.setItem('morvelo_setup_complete', 'written')`);
    // As after a sign-in. The old page goes on until the new one is there.
    await evaluate(`window.isOld = true; location.href = '#${path}'; location.reload()`);
    await expect
      .poll(() => evaluate(`!window.isOld && document.querySelector('main h1') && location.hash`), {
        timeout: PATIENCE_MS,
      })
      .toBe(`#${path}`);
  }
  return { browser, profile, morveloKey, window, onClosed, evaluate, open };
}
