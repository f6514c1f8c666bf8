import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { homedir } from 'node:os';
import { join } from 'node:path';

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
  const address = url.replace(/[\s"]/g, encodeURIComponent); // nothing in it can end the argument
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

export function hasDisplay() {
  return process.platform !== 'linux' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);
}
