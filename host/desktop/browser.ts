import { spawn } from 'node:child_process';
import { accessSync, constants, mkdirSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { delimiter, join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { setTimeout as wait } from 'node:timers/promises';
import { connectPipe } from './pipe.ts';
import { hasDisplay } from './system.ts';

export type Browser = Awaited<ReturnType<typeof startBrowser>>;

/** Starts the browser with one blank app window that nobody sees yet. */
export async function startBrowser({ name, profile }: { name: string; profile: string }) {
  const executable = findBrowser();
  if (!executable) throw new Error(NO_BROWSER);
  writePreferences(profile);
  const child = spawn(executable, [...FLAGS, ...systemFlags(name), `--user-data-dir=${profile}`], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
  });
  const ended = new Promise<void>(resolve =>
    child.once('exit', () => resolve()).once('error', () => resolve()),
  );
  const pipe = connectPipe(child.stdio[3] as Writable, child.stdio[4] as Readable);

  const targetId = await firstPage();
  const { windowId, bounds } = await pipe.send<Window>('Browser.getWindowForTarget', { targetId });
  // The window starts parked outside the screen. Where a window manager pulls it back into view, it was too small
  // to be noticed, and waits minimised.
  const isParked = bounds.left < -1000;
  await setBounds(isParked ? { width: 1400, height: 900 } : { windowState: 'minimized' });
  const { sessionId } = await pipe.send<{ sessionId: string }>('Target.attachToTarget', {
    targetId,
    flatten: true,
  });

  async function firstPage() {
    const page = Promise.withResolvers<string>();
    pipe.on<Target>('Target.targetCreated', ({ targetInfo: { type, targetId } }) => {
      if (type === 'page') page.resolve(targetId);
    });
    await pipe.send('Target.setDiscoverTargets', { discover: true });
    return page.promise;
  }

  function setBounds(bounds: object) {
    return pipe.send('Browser.setWindowBounds', { windowId, bounds });
  }

  async function isMinimized() {
    const window = await pipe.send<Window>('Browser.getWindowForTarget', { targetId });
    return window.bounds.windowState === 'minimized';
  }

  return {
    targetId,
    ended,
    on: pipe.on,
    /** Calls the browser itself. */
    send: pipe.send<unknown>,
    /** Calls the page in the window. */
    sendPage: <Result>(method: string, params?: object) => pipe.send<Result>(method, params, sessionId),
    setBounds,
    /** Brings a minimised window back, for which the window manager takes its time. */
    async restore() {
      if (!(await isMinimized())) return;
      await setBounds({ windowState: 'normal' });
      for (let tries = 0; tries < 100 && (await isMinimized()); tries++) await wait(20);
    },
    async close() {
      pipe.send('Browser.close').catch(() => {}); // ending is what was asked for
      const kill = setTimeout(() => child.kill('SIGKILL'), 3_000);
      await ended;
      clearTimeout(kill);
    },
  };
}

interface Window {
  windowId: number;
  bounds: { left: number; windowState: string };
}

interface Target {
  targetInfo: { type: string; targetId: string };
}

const NO_BROWSER =
  'No browser for the window: install Google Chrome, Microsoft Edge or Chromium, or name one in MORVELO_BROWSER';

const FLAGS = [
  '--remote-debugging-pipe',
  '--app=data:text/html,',
  '--window-position=-32000,0',
  '--window-size=1,1',
  '--disable-backgrounding-occluded-windows', // a parked window paints too
  // No bubbles, no questions, and no traffic of the browser's own.
  '--no-first-run',
  '--no-default-browser-check',
  '--no-pings',
  '--hide-crash-restore-bubble',
  '--disable-background-networking',
  '--disable-breakpad',
  '--disable-component-extensions-with-background-pages',
  '--disable-component-update',
  '--disable-default-apps',
  '--disable-domain-reliability',
  '--disable-extensions',
  '--disable-search-engine-choice-screen',
  '--disable-sync',
  '--disable-features=Translate,OptimizationHints,MediaRouter,NetworkTimeServiceQuerying',
  // Two that no switch turns off ask nobody instead: for a Google account, and for parts of the browser.
  '--gaia-url=http://127.0.0.1:9',
  '--component-updater=url-source=http://127.0.0.1:9',
  // It stores no passwords, so it need not ask for the system's key store.
  '--password-store=basic',
  '--use-mock-keychain',
];

function systemFlags(name: string) {
  const flags = [`--class=${name.toLowerCase().replaceAll(' ', '-')}`];
  if (!hasDisplay()) flags.push('--headless');
  // Wayland lets no program restore or raise its own window; its X server does.
  else if (process.platform === 'linux' && process.env.DISPLAY) flags.push('--ozone-platform=x11');
  // The browser's sandbox refuses to work for root; `--test-type` keeps the warning about it out of the window.
  if (process.getuid?.() === 0) flags.push('--no-sandbox', '--test-type');
  return flags;
}

/** What no flag can say, written before the browser writes its own. */
function writePreferences(profile: string) {
  const folder = join(profile, 'Default');
  mkdirSync(folder, { recursive: true });
  const preferences = {
    browser: { custom_chrome_frame: false },
    autofill: { profile_enabled: false, credit_card_enabled: false },
    credentials_enable_service: false,
    download: { prompt_for_download: true },
    download_bubble: { partial_view_enabled: false },
    translate: { enabled: false },
  };
  try {
    writeFileSync(join(folder, 'Preferences'), JSON.stringify(preferences), { flag: 'wx' });
  } catch {
    // The profile is in use since an earlier start.
  }
}

/** The browser that the setting names, else the first that is installed. */
export function findBrowser(): string | undefined {
  return process.env.MORVELO_BROWSER || installations().find(isExecutable);
}

function installations() {
  const { PATH = '', ProgramFiles, 'ProgramFiles(x86)': ProgramFilesX86, LOCALAPPDATA } = process.env;
  const within = (folders: (string | undefined)[], files: string[]) =>
    files.flatMap(file => folders.flatMap(folder => (folder ? [join(folder, file)] : [])));

  if (process.platform === 'win32') {
    return within(
      [ProgramFiles, ProgramFilesX86, LOCALAPPDATA],
      [
        'Google/Chrome/Application/chrome.exe',
        'Microsoft/Edge/Application/msedge.exe',
        'Chromium/Application/chrome.exe',
      ],
    );
  }
  if (process.platform === 'darwin') {
    return within(
      ['/Applications', join(homedir(), 'Applications')],
      ['Google Chrome', 'Microsoft Edge', 'Chromium'].map(name => `${name}.app/Contents/MacOS/${name}`),
    );
  }
  return within(PATH.split(delimiter), [
    'google-chrome-stable',
    'google-chrome',
    'microsoft-edge-stable',
    'microsoft-edge',
    'chromium',
    'chromium-browser',
  ]);
}

function isExecutable(file: string) {
  try {
    accessSync(file, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}
