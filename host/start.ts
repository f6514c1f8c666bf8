import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { parseEnv } from 'node:util';
import type { TextKey } from '../common/texts.ts';
import manifest from '../package.json' with { type: 'json' };
import { createDesktop } from './desktop/create.ts';
import type { Desktop } from './desktop/index.ts';
import { hasDisplay, lacksRuntime } from './desktop/system.ts';
import { failedVersion, isTrial } from './launch.ts';
import { setDesktop } from './lib/installation/desktop.ts';
import { openPort } from './port.ts';

const root = join(import.meta.dirname, '..');

// Without this listener, an error in background work such as mail would end the application.
// Only the stack is logged: an error's other fields can contain passwords, tokens and rows.
process.on('unhandledRejection', error =>
  console.error('[unhandled]', error instanceof Error ? error.stack : 'failed without an error'),
);

/** Resolves once the window is open. */
export async function start() {
  try {
    await openApplication();
  } catch (error) {
    console.error('[start]', error);
    if (isTrial) process.exit(1);
    const { endFailedStart } = await import('./start-messages.ts');
    process.exit(await endFailedStart(error as Error, { windowless: isWindowless() }));
  }
}

/** Starts the browser before loading the rest of the application, because the browser takes longest. */
async function openApplication() {
  const application = () => import('./application.ts');
  if (isTrial) {
    await application();
    process.exit(0);
  }

  const packaged = process.env.UPDATE_PUBLIC_KEY !== undefined; // only packaging sets it
  const resources = packaged ? join(root, '../../resources') : root;
  loadSettingsFile(new Set([join(resources, '.env'), join(root, '.env')]));

  const desktop = createDesktop({
    name: manifest.productName,
    version: manifest.version,
    icon: join(root, 'host/desktop/icon.png'),
    packaged,
    resources,
    userData: process.env.MORVELO_USER_DATA,
  });
  setDesktop(desktop);
  const isFirst = await desktop.acquireSingleInstanceLock(async () => (await application()).focusWindow());
  if (!isFirst) process.exit(0);

  const windowless = isWindowless();
  // Many computers are set to another time zone. Without our window, the page is in a browser that follows the
  // computer's zone, and the host has to agree with it.
  if (!windowless) process.env.TZ ||= 'Africa/Cairo';
  const port = await openPort(join(desktop.userData, 'port'));
  if (!windowless) desktop.warmUp(port.blankPage);
  const { run } = await application();
  await run(port, { windowless });
  if (!windowless) void showStartMessages(desktop);
}

async function showStartMessages(desktop: Desktop) {
  const show = async (key: TextKey, params: Record<string, string> = {}) =>
    (await import('./start-messages.ts')).showInBothLanguages(key, () => params);
  if (failedVersion) await show('errors.version_failed', { version: failedVersion });
  if (lacksRuntime()) await show('errors.no_runtime');
  if (await desktop.isBrowserOutdated()) await show('errors.browser_outdated');
}

/** In tests and without a display, the page is opened in a separate browser. */
function isWindowless() {
  return process.env.MORVELO_WINDOW === 'none' || !hasDisplay();
}

/** Doesn't replace values that the environment already has. */
function loadSettingsFile(candidates: Set<string>) {
  const file = [...candidates].find(existsSync);
  if (!file) return console.warn('[env] no .env file found in:', [...candidates].join(', '));
  const text = readFileSync(file, 'utf8').replace(/^\uFEFF/, ''); // the byte order mark that some editors add
  for (const [name, value] of Object.entries(parseEnv(text))) process.env[name] ??= value;
  console.log('[env] loaded from', file);
}
