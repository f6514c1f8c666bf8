import { mkdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { type Browser, startBrowser } from './browser.ts';
import { createEncryption } from './encryption.ts';
import type { Desktop } from './index.ts';
import { acquireLock } from './lock.ts';
import { openInBrowser, userDataFolder } from './system.ts';
import { openWindow, type ShellWindow } from './window.ts';

interface DesktopOptions {
  name: string;
  version: string;
  /** A PNG file. */
  icon: string;
  packaged: boolean;
  resources: string;
  /** Instead of the system's usual folder. */
  userData?: string;
}

export function createDesktop(options: DesktopOptions): Desktop {
  const { name, version, packaged, resources } = options;
  const userData = options.userData || userDataFolder(name);
  mkdirSync(userData, { recursive: true, mode: 0o700 });

  let releaseLock: (() => void) | null = null;
  let starting: Promise<Browser> | undefined;
  let window: ShellWindow | undefined;

  function browser(blankPage?: string) {
    starting ??= startBrowser({ name, profile: join(userData, 'browser'), blankPage });
    return starting;
  }

  async function endBrowser() {
    const running = await starting?.catch(() => undefined); // it may have failed to start
    starting = undefined;
    await running?.close();
  }

  return {
    name,
    version,
    packaged,
    userData,
    resources,
    encryption: createEncryption(name, userData),

    async acquireSingleInstanceLock(onSecondLaunch) {
      releaseLock = await acquireLock(userData, onSecondLaunch);
      return releaseLock !== null;
    },
    warmUp(blankPage) {
      browser(blankPage).catch(() => {}); // `openWindow` reports it
    },
    async openWindow(windowOptions) {
      if (window) await endBrowser(); // a browser makes its hidden window only when it starts
      const current = browser();
      window = await openWindow(await current, {
        ...windowOptions,
        // Not when `endBrowser` has ended it.
        onClosed: () => starting === current && windowOptions.onClosed(),
      });
      return window;
    },
    isBrowserOutdated: async () => Boolean((await starting)?.isOutdated),
    openExternal: openInBrowser,
    showNotification(notice) {
      window?.notify({ ...notice, icon: `data:image/png;base64,${readFileSync(options.icon, 'base64')}` });
    },
    idleSeconds: () => window?.idleSeconds() ?? 0,
    isScreenLocked: () => window?.isScreenLocked() ?? false,

    async close() {
      // The window is closed first, so that the page can still send what was typed last.
      await Promise.race([window?.close().catch(() => {}), wait(2000)]);
      await endBrowser();
      releaseLock?.();
      releaseLock = null;
    },
  };
}
