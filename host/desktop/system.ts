import { execFile, spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';

export function userDataFolder(name: string) {
  const { APPDATA, XDG_CONFIG_HOME } = process.env;
  if (process.platform === 'win32') return join(APPDATA ?? join(homedir(), 'AppData/Roaming'), name);
  if (process.platform === 'darwin') return join(homedir(), 'Library/Application Support', name);
  return join(XDG_CONFIG_HOME || join(homedir(), '.config'), name);
}

const SECRETS = ['DATABASE_URL', 'INTEGRATION_TOKEN_KEY', 'MORVELO_WINDOW_KEY'];

/** What a program that we start may inherit: it hands its environment on to whatever it starts in turn. */
export function environmentForOthers() {
  return Object.fromEntries(Object.entries(process.env).filter(([name]) => !SECRETS.includes(name)));
}

/** Without a shell in between, and only for what can be nothing but an address. */
export async function openInBrowser(url: string) {
  if (!URL.canParse(url) || !/^https?:\/\//i.test(url)) throw new Error('only http/https URLs are allowed');
  // Nothing in it can end the argument, and some openers lose what isn't ASCII.
  const address = url.toWellFormed().replace(/[^\x21-\x7e]|"/gu, encodeURIComponent);
  const [command, ...options] = OPENERS[process.platform] ?? ['xdg-open'];
  const opener = spawn(command as string, [...options, address], {
    stdio: 'ignore',
    detached: true,
    env: environmentForOthers(),
  });
  opener.unref();

  // Some openers stay as long as the browser that they started.
  const signal = AbortSignal.timeout(3_000);
  const [code] = await once(opener, 'exit', { signal }).catch(error => {
    if (signal.aborted) return [0];
    throw error;
  });
  if (code !== 0) throw new Error(`the browser could not be opened (${command}: ${code})`);
}

const OPENERS: Record<string, string[]> = {
  win32: ['rundll32.exe', 'url.dll,FileProtocolHandler'],
  darwin: ['open'],
};

/** Shows a message outside of any window of ours, and waits until it is closed. */
export async function showMessage(title: string, text: string) {
  for (const [command = '', ...args] of messageBoxes(title, text)) {
    const box = spawn(command, args, {
      stdio: 'ignore',
      env: { ...environmentForOthers(), MESSAGE_TITLE: title, MESSAGE_TEXT: text },
    });
    const [code] = await once(box, 'exit').catch(() => [127]); // not installed
    if (code <= 1) return; // 1: closed without pressing its button
  }
}

function messageBoxes(title: string, text: string) {
  if (process.platform === 'win32') {
    // The text would have to be quoted for two programs, but not in the environment. 4112: an error, above all windows.
    const popup =
      '(New-Object -ComObject WScript.Shell).Popup($env:MESSAGE_TEXT, 0, $env:MESSAGE_TITLE, 4112)';
    return [['powershell.exe', '-NoProfile', '-WindowStyle', 'Hidden', '-Command', popup]];
  }
  if (process.platform === 'darwin') {
    const alert = 'display alert (item 1 of argv) message (item 2 of argv) as critical';
    return [['osascript', '-e', 'on run argv', '-e', alert, '-e', 'end run', title, text]];
  }
  return [
    ['zenity', '--error', '--no-markup', `--title=${title}`, `--text=${text}`],
    ['kdialog', '--title', title, '--error', text],
    ['notify-send', title, text],
  ];
}

/** A new Windows comes without the C++ runtime that the key store is built on. */
export function lacksRuntime() {
  const { SystemRoot = 'C:/Windows' } = process.env;
  return process.platform === 'win32' && !existsSync(join(SystemRoot, 'System32/vcruntime140.dll'));
}

export function hasDisplay() {
  return process.platform !== 'linux' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);
}

const REGION = 'HKCU\\Control Panel\\International';

/** Excel parts the cells of a CSV file by the sign that Windows has for lists: in Arabic mostly a semicolon. */
export async function listSeparator() {
  if (process.platform !== 'win32') return ',';
  const options = { env: environmentForOthers(), windowsHide: true };
  const query = promisify(execFile)('reg.exe', ['query', REGION, '/v', 'sList'], options);
  return readListSeparator(await query.then(({ stdout }) => stdout).catch(() => ''));
}

/** A sign that could stand in a number or a word parts nothing. */
export const readListSeparator = (answer: string) => /sList\s+REG_SZ\s+([,;|])\s*$/m.exec(answer)?.[1] ?? ',';
