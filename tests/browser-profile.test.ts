import { readdirSync, readFileSync } from 'node:fs';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startBrowser } from '../host/desktop/browser.ts';
import { openWindow } from '../host/desktop/window.ts';
import { startCentre } from './support/centre.ts';
import { PATIENCE_MS } from './support/patience.ts';

const { host } = await startCentre();

test(
  "after a day's work the secret that admits the window is in no file of the browser's",
  async () => {
    vi.stubEnv('DISPLAY', '');
    vi.stubEnv('WAYLAND_DISPLAY', '');
    const profile = await mkdtemp(join(tmpdir(), 'morvelo-profile-'));
    onTestFinished(() => rm(profile, { recursive: true, force: true, maxRetries: 5 }));
    const morveloKey = new URL(host.pageUrl).searchParams.get('key') as string;

    const browser = await startBrowser({ name: 'Test', profile });
    onTestFinished(browser.close);
    await openWindow(browser, {
      url: `${host.origin}/`,
      globals: { morveloKey },
      width: 1400,
      height: 900,
      isInternal: () => true,
      onBlocked() {},
      interceptKey: () => 'page',
      onClosed() {},
      onLeft() {},
      onWantedBack() {},
    });
    const evaluate = async (expression: string) =>
      (await browser.sendPage<{ result: { value: unknown } }>('Runtime.evaluate', { expression })).result
        .value;
    await evaluate(`localStorage.setItem('morvelo_setup_complete', 'written')`);
    for (const path of ['/students', '/groups']) {
      await evaluate(`location.href = '#${path}'; location.reload()`); // as the window does after a sign-in
      await expect
        .poll(() => evaluate(`document.querySelector('main h1') && location.hash`), { timeout: PATIENCE_MS })
        .toBe(`#${path}`);
    }
    await browser.close();

    const files = readdirSync(profile, { recursive: true, withFileTypes: true }).filter(file =>
      file.isFile(),
    );
    const holding = (text: string) =>
      files
        .filter(file => readFileSync(join(file.parentPath, file.name)).includes(text))
        .map(({ name }) => name);
    expect(holding('written')).not.toEqual([]); // they can be read
    expect(holding(morveloKey)).toEqual([]);
  },
  4 * PATIENCE_MS,
);
