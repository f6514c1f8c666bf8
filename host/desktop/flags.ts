import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { hasDisplay } from './system.ts';

const NOBODY = 'http://127.0.0.1:9';
const UNWANTED_FEATURES = [
  'Translate',
  'OptimizationHints',
  'MediaRouter',
  'NetworkTimeServiceQuerying',
  // The window never goes to another site: a renderer kept in reserve for one would only take memory.
  'SpareRendererForSitePerProcess',
  // With it the screens' modules are parsed anew at every start, although their compiled code is in the cache.
  'BackgroundResourceFetch',
];
const FLAGS = [
  '--remote-debugging-pipe',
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
  `--disable-features=${UNWANTED_FEATURES.join()}`,
  // Its questions for a Google account and for newer parts cannot be turned off: they reach nobody.
  `--gaia-config-contents=${JSON.stringify({ urls: { gaia_url: { url: NOBODY } } })}`,
  `--component-updater=url-source=${NOBODY}`,
  // It stores no passwords, so it need not ask for the system's key store.
  '--password-store=basic',
  '--use-mock-keychain',
];
/**
 * There the browser would load a driver in software, only to find it too slow and draw by itself. With no driver
 * that could crash, drawing needs no process of its own, nor the one that starts it.
 */
const WITHOUT_GRAPHICS_DEVICE = ['--disable-gpu', '--in-process-gpu', '--no-unsandboxed-zygote'];
/** With these, a browser that doesn't like how it was started doesn't start itself anew and lose the pipe to us. */
const ON_WINDOWS = ['--edge-skip-compat-layer-relaunch', '--do-not-de-elevate'];

export function browserFlags(name: string) {
  const flags = [...FLAGS, `--class=${name.toLowerCase().replaceAll(' ', '-')}`];
  if (!hasDisplay()) flags.push('--headless');
  // Wayland lets no program restore or raise its own window; its X server does.
  else if (process.platform === 'linux' && process.env.DISPLAY) flags.push('--ozone-platform=x11');
  if (process.platform === 'win32') flags.push(...ON_WINDOWS);
  // One process less to start. On macOS that process is a sandbox, and stays.
  if (process.platform !== 'darwin') flags.push('--enable-features=NetworkServiceInProcess2');
  if (process.platform === 'linux' && !existsSync('/dev/dri')) flags.push(...WITHOUT_GRAPHICS_DEVICE);
  // The browser's sandbox refuses to work for root; `--test-type` keeps the warning about it out of the window.
  if (process.getuid?.() === 0) flags.push('--no-sandbox', '--test-type');
  return flags;
}

/** What no flag can say, written before the browser writes its own. */
export function writePreferences(profile: string) {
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
