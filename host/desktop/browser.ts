import { execFileSync, spawn } from 'node:child_process';
import { accessSync, constants, readdirSync, realpathSync } from 'node:fs';
import { homedir } from 'node:os';
import { delimiter, dirname, join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { setTimeout as wait } from 'node:timers/promises';
import { browserFlags, writePreferences } from './flags.ts';
import { connectPipe, type Pipe } from './pipe.ts';
import { environmentForOthers } from './system.ts';

const isLinux = process.platform === 'linux';

/** Older versions don't show every page correctly. Edge and Chromium have the same numbers as Chrome. */
const MIN_VERSION = 126;
/** Long enough for the first start from a slow disk. Some browsers never answer. */
const ANSWER_MS = 60_000;

export type Browser = Awaited<ReturnType<typeof startBrowser>>;

interface BrowserOptions {
  name: string;
  profile: string;
  blankPage?: string;
}

/** Starts the first installed browser that answers, with a hidden blank window. */
export async function startBrowser(options: BrowserOptions) {
  writePreferences(options.profile);
  let failure: unknown;
  for (const executable of requireBrowsers()) {
    try {
      return await launchPatiently(executable, options);
    } catch (error) {
      failure ??= error;
    }
  }
  throw failure;
}

/** Tries twice: if an update is pending, Chrome ends and starts its new version without our connection. */
function launchPatiently(executable: string, options: BrowserOptions) {
  return launch(executable, options).catch(error => {
    if (error.code === 'BROWSER_SILENT') throw error;
    return launch(executable, options);
  });
}

async function launch(executable: string, { name, profile, blankPage = 'data:text/html,' }: BrowserOptions) {
  const child = spawn(
    executable,
    [...browserFlags(name), `--app=${blankPage}`, `--user-data-dir=${profile}`],
    {
      stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
      env: environmentForOthers(),
    },
  );
  const ended = new Promise<void>(resolve => {
    child.once('exit', () => resolve());
    child.once('error', () => resolve());
  });
  const pipe = connectPipe(child.stdio[3] as Writable, child.stdio[4] as Readable);
  let isSilent = false;
  const patience = setTimeout(() => {
    isSilent = true;
    child.kill('SIGKILL');
  }, ANSWER_MS);
  const page = await Promise.race([ended, takePage(pipe).catch(() => ended)]);
  clearTimeout(patience);
  if (isSilent) throw startError('BROWSER_SILENT', `${executable} did not answer`);
  if (!page) throw startError('BROWSER_ENDED', `${executable} ended before it showed a window`);
  const { sessionId, ...shown } = page;

  return {
    ...shown,
    findWindow: (targetId: string) => findWindow(pipe, targetId),
    ended,
    on: pipe.on,
    /** Calls the browser itself. */
    send: pipe.send<unknown>,
    /** Calls the page in the window. */
    sendPage: <Result>(method: string, params?: object) => pipe.send<Result>(method, params, sessionId),
    async close() {
      pipe.send('Browser.close').catch(() => {}); // it fails when the browser ends
      const kill = setTimeout(() => child.kill('SIGKILL'), 3_000);
      await ended;
      clearTimeout(kill);
    },
  };
}

/** Hides the window that a browser starts with, and attaches to its page. */
async function takePage(pipe: Pipe) {
  const targetId = await firstPage(pipe);
  const { userAgent } = await pipe.send<{ userAgent: string }>('Browser.getVersion');
  const window = await findWindow(pipe, targetId);
  await window.hide();
  const { sessionId } = await pipe.send<{ sessionId: string }>('Target.attachToTarget', {
    targetId,
    flatten: true,
  });
  const isOutdated = Number(/Chrome\/(\d+)/.exec(userAgent)?.[1]) < MIN_VERSION;
  return { isOutdated, targetId, window, sessionId };
}

async function firstPage(pipe: Pipe) {
  const page = Promise.withResolvers<string>();
  pipe.on<Target>('Target.targetCreated', ({ targetInfo: { type, targetId } }) => {
    if (type === 'page') page.resolve(targetId);
  });
  await pipe.send('Target.setDiscoverTargets', { discover: true });
  return page.promise;
}

async function findWindow(pipe: Pipe, targetId: string) {
  const look = () => pipe.send<Window>('Browser.getWindowForTarget', { targetId });
  const isMinimized = async () => (await look()).bounds.windowState === 'minimized';
  const { windowId } = await look();
  const setBounds = (bounds: object) => pipe.send('Browser.setWindowBounds', { windowId, bounds });

  return {
    setBounds,
    /** The window starts outside the screen. On Linux it is minimised, since window managers move it back. */
    hide: () => setBounds(isLinux ? { windowState: 'minimized' } : { width: 1400, height: 900 }),
    /** Waits until the window manager has done it. */
    async restore() {
      if (!(await isMinimized())) return;
      await setBounds({ windowState: 'normal' });
      for (let tries = 0; tries < 100 && (await isMinimized()); tries++) await wait(20);
    },
  };
}

interface Window {
  windowId: number;
  bounds: { windowState: string };
}

export interface Target {
  targetInfo: { type: string; targetId: string };
}

function requireBrowsers() {
  const browsers = findBrowsers();
  if (browsers.length > 0) return browsers;
  throw startError(
    'NO_BROWSER',
    'Install Google Chrome, Microsoft Edge or Chromium: one of them shows the window',
  );
}

/** The code names the text in `errors.json` that the user is shown. */
const startError = (code: string, message: string) => Object.assign(new Error(message), { code });

export const findBrowser = () => findBrowsers()[0];

function findBrowsers() {
  const { MORVELO_BROWSER } = process.env;
  if (MORVELO_BROWSER) return [MORVELO_BROWSER];
  const found = installations().filter(isExecutable);
  const programs = found.map(file => realpathSync(file)); // several names can lead to one browser
  const browsers = found.filter((_, index) => programs.indexOf(programs[index] as string) === index);
  if (browsers.length < 2) return browsers;
  const { current = [], outdated = [] } = Object.groupBy(browsers, file =>
    readVersion(file) < MIN_VERSION ? 'outdated' : 'current',
  );
  return [...current, ...outdated];
}

/** Read before the start, since an old browser may not open a profile that a newer one has used. */
function readVersion(executable: string) {
  try {
    // On Windows, `--version` opens a window, but each version has a folder beside the program.
    const text =
      process.platform === 'win32'
        ? readdirSync(dirname(executable)).join()
        : execFileSync(executable, ['--version'], { encoding: 'utf8', stdio: 'pipe', timeout: 5_000 });
    return Math.max(...Array.from(text.matchAll(/(\d+)(\.\d+){3}/g), ([, major]) => Number(major)));
  } catch {
    return 0;
  }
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
