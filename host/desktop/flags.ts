import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { hasDisplay } from './system.ts';

const NOBODY = 'http://127.0.0.1:9';
const UNWANTED_FEATURES = [
  'Translate',
  'OptimizationHints',
  'MediaRouter',
  'NetworkTimeServiceQuerying',
  // Keeps a process ready for another site, which the window never opens.
  'SpareRendererForSitePerProcess',
  // Keeps the browser from using its cache of compiled code for the screens' modules.
  'BackgroundResourceFetch',
];
const FLAGS = [
  '--remote-debugging-pipe',
  '--window-position=-32000,0',
  '--window-size=1,1',
  '--disable-backgrounding-occluded-windows', // the hidden window must be drawn too
  // No hints or questions from the browser, and no requests of its own.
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
  // Requests for a Google account and for component updates can't be turned off, so they get a dead address.
  `--gaia-config-contents=${JSON.stringify({ urls: { gaia_url: { url: NOBODY } } })}`,
  `--component-updater=url-source=${NOBODY}`,
  // The browser stores no passwords, so it needn't ask the user to unlock the system's key store.
  '--password-store=basic',
  '--use-mock-keychain',
];
/** Starts faster: no software driver is loaded, and no separate process for drawing is started. */
const WITHOUT_GRAPHICS_DEVICE = ['--disable-gpu', '--in-process-gpu', '--no-unsandboxed-zygote'];
/** Otherwise the browser may restart itself, for example without administrator rights, and we lose the pipe to it. */
const ON_WINDOWS = ['--edge-skip-compat-layer-relaunch', '--do-not-de-elevate'];

export function browserFlags(name: string) {
  const flags = [...FLAGS, `--class=${name.toLowerCase().replaceAll(' ', '-')}`];
  if (!hasDisplay()) flags.push('--headless');
  // Under Wayland a program can't restore or raise its window, except through the X server.
  else if (process.platform === 'linux' && process.env.DISPLAY) flags.push('--ozone-platform=x11');
  if (process.platform === 'win32') flags.push(...ON_WINDOWS);
  // Runs the browser's network code without a process of its own, which macOS needs as a sandbox.
  if (process.platform !== 'darwin') flags.push('--enable-features=NetworkServiceInProcess2');
  if (process.platform === 'linux' && !existsSync('/dev/dri')) flags.push(...WITHOUT_GRAPHICS_DEVICE);
  // The browser's sandbox doesn't work as root. `--test-type` hides the warning about that.
  if (process.getuid?.() === 0) flags.push('--no-sandbox', '--test-type');
  return flags;
}

/** Settings for which there are no flags. They can only be written before the browser's first start. */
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
    // The browser has written its own.
  }
}
