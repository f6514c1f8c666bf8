import { spawn } from 'node:child_process';
import { accessSync, constants } from 'node:fs';
import { homedir } from 'node:os';
import { delimiter, join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { setTimeout as wait } from 'node:timers/promises';
import { browserFlags, writePreferences } from './flags.ts';
import { connectPipe, type Pipe } from './pipe.ts';
import { environmentForOthers } from './system.ts';

const isLinux = process.platform === 'linux';

export type Browser = Awaited<ReturnType<typeof startBrowser>>;

interface BrowserOptions {
  name: string;
  profile: string;
  blankPage?: string;
}

/**
 * Starts the browser with one blank app window that nobody sees yet. With an update pending, Chrome ends to start
 * itself in its new version, which knows nothing of us: then it is started once more.
 */
export async function startBrowser(options: BrowserOptions) {
  const executable = requireBrowser();
  writePreferences(options.profile);
  return launch(executable, options).catch(() => launch(executable, options));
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
  const targetId = await Promise.race([ended, firstPage(pipe).catch(() => ended)]);
  if (!targetId) throw startError('BROWSER_ENDED', `${executable} ended before it showed a window`);
  const window = await findWindow(pipe, targetId);
  await window.hide();
  const { sessionId } = await pipe.send<{ sessionId: string }>('Target.attachToTarget', {
    targetId,
    flatten: true,
  });

  return {
    targetId,
    window,
    findWindow: (targetId: string) => findWindow(pipe, targetId),
    ended,
    on: pipe.on,
    /** Calls the browser itself. */
    send: pipe.send<unknown>,
    /** Calls the page in the window. */
    sendPage: <Result>(method: string, params?: object) => pipe.send<Result>(method, params, sessionId),
    async close() {
      pipe.send('Browser.close').catch(() => {}); // ending is what was asked for
      const kill = setTimeout(() => child.kill('SIGKILL'), 3_000);
      await ended;
      clearTimeout(kill);
    },
  };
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
    /** The window starts parked outside the screen. On Linux window managers pull it back, so it waits minimised. */
    hide: () => setBounds(isLinux ? { windowState: 'minimized' } : { width: 1400, height: 900 }),
    /** Brings a minimised window back, for which the window manager takes its time. */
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

function requireBrowser() {
  const executable = findBrowser();
  if (executable) return executable;
  throw startError(
    'NO_BROWSER',
    'Install Google Chrome, Microsoft Edge or Chromium: one of them shows the window',
  );
}

/** The code leads to a text for whoever tried to open the application. */
const startError = (code: string, message: string) => Object.assign(new Error(message), { code });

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
