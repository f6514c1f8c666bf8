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

/** The environment for programs that we start, without our secrets. */
export function environmentForOthers() {
  return Object.fromEntries(Object.entries(process.env).filter(([name]) => !SECRETS.includes(name)));
}

/** Starts no shell, which could run parts of the address as a command. */
export async function openInBrowser(url: string) {
  if (!URL.canParse(url) || !/^https?:\/\//i.test(url)) throw new Error('only http/https URLs are allowed');
  // A quotation mark or a blank could end the argument, and some openers lose characters that aren't ASCII.
  const address = url.toWellFormed().replace(/[^\x21-\x7e]|"/gu, encodeURIComponent);
  const [command, ...options] = OPENERS[process.platform] ?? ['xdg-open'];
  const opener = spawn(command as string, [...options, address], {
    stdio: 'ignore',
    detached: true,
    env: environmentForOthers(),
  });
  opener.unref();

  // Some openers run until the browser is closed.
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

/** Shows a message box of the system, and waits until it is closed. */
export async function showMessage(title: string, text: string) {
  const [command = '', ...args] = messageBox(title, text);
  const box = spawn(command, args, {
    stdio: 'ignore',
    env: { ...environmentForOthers(), MESSAGE_TITLE: title, MESSAGE_TEXT: text },
  });
  await once(box, 'exit').catch(() => {}); // zenity may not be installed
}

function messageBox(title: string, text: string) {
  if (process.platform === 'win32') {
    // Texts in the environment need no quoting. 4112: an error icon, in front of all windows.
    const popup =
      '(New-Object -ComObject WScript.Shell).Popup($env:MESSAGE_TEXT, 0, $env:MESSAGE_TITLE, 4112)';
    return ['powershell.exe', '-NoProfile', '-WindowStyle', 'Hidden', '-Command', popup];
  }
  if (process.platform === 'darwin') {
    const alert = 'display alert (item 1 of argv) message (item 2 of argv) as critical';
    return ['osascript', '-e', 'on run argv', '-e', alert, '-e', 'end run', title, text];
  }
  return ['zenity', '--error', '--no-markup', `--title=${title}`, `--text=${text}`];
}

/** The key store's library needs the C++ runtime, which a new Windows doesn't have. */
export function lacksRuntime() {
  const { SystemRoot = 'C:/Windows' } = process.env;
  return process.platform === 'win32' && !existsSync(join(SystemRoot, 'System32/vcruntime140.dll'));
}

export function hasDisplay() {
  return process.platform !== 'linux' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);
}

const REGION = 'HKCU\\Control Panel\\International';

/** Excel separates the cells of a CSV file by the list separator of Windows, in Arabic mostly a semicolon. */
export async function listSeparator() {
  if (process.platform !== 'win32') return ',';
  const options = { env: environmentForOthers(), windowsHide: true };
  const query = promisify(execFile)('reg.exe', ['query', REGION, '/v', 'sList'], options);
  return readListSeparator(await query.then(({ stdout }) => stdout).catch(() => ''));
}

/** A comma if the list separator of Windows could be part of a number or a word. */
export const readListSeparator = (answer: string) => /sList\s+REG_SZ\s+([,;|])\s*$/m.exec(answer)?.[1] ?? ',';
