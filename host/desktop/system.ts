import { spawn } from 'node:child_process';
import { homedir } from 'node:os';
import { join } from 'node:path';

export function userDataFolder(name: string) {
  const { APPDATA, XDG_CONFIG_HOME } = process.env;
  if (process.platform === 'win32') return join(APPDATA ?? join(homedir(), 'AppData/Roaming'), name);
  if (process.platform === 'darwin') return join(homedir(), 'Library/Application Support', name);
  return join(XDG_CONFIG_HOME || join(homedir(), '.config'), name);
}

/** Without a shell in between, and only for what can be nothing but an address. */
export function openInBrowser(url: string) {
  if (!URL.canParse(url) || !/^https?:\/\//i.test(url)) {
    return Promise.reject(new Error('only http/https URLs are allowed'));
  }
  const [command, ...options] = OPENERS[process.platform] ?? ['xdg-open'];
  const opener = spawn(command as string, [...options, url], { stdio: 'ignore', detached: true });
  opener.unref();
  return new Promise<void>((resolve, reject) => {
    opener.once('error', reject);
    opener.once('exit', code => {
      if (code === 0) resolve();
      else reject(new Error(`the browser could not be opened (${command}: ${code})`));
    });
    // Some openers stay as long as the browser that they started.
    setTimeout(resolve, 3_000).unref();
  });
}

const OPENERS: Record<string, string[]> = {
  win32: ['rundll32.exe', 'url.dll,FileProtocolHandler'],
  darwin: ['open'],
};

export function hasDisplay() {
  return process.platform !== 'linux' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);
}
