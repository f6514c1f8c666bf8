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

// Mail, messages and polls go on beside the window: one that fails unheard must not end the day's work.
// The trace only: an error's other fields can carry passwords, tokens and rows.
process.on('unhandledRejection', error =>
  console.error('[unhandled]', error instanceof Error ? error.stack : 'failed without an error'),
);

/** Settles once the window is open. */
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

/** The browser takes longest to start: it is on its way before the rest of the application is loaded. */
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
  const port = await openPort(join(desktop.userData, 'port'));
  if (!windowless) desktop.warmUp(port.blankPage);
  const { run } = await application();
  await run(port, { windowless });
  if (!windowless) void tellNews(desktop);
}

async function tellNews(desktop: Desktop) {
  const tell = async (key: TextKey, params: Record<string, string> = {}) =>
    (await import('./start-messages.ts')).tell(key, () => params);
  if (failedVersion) await tell('errors.version_failed', { version: failedVersion });
  if (lacksRuntime()) await tell('errors.no_runtime');
  if (await desktop.isBrowserOutdated()) await tell('errors.browser_outdated');
}

/** Tests and a computer without a display have no window: they open the page in a browser of their own. */
function isWindowless() {
  return process.env.MORVELO_WINDOW === 'none' || !hasDisplay();
}

/** Values that the environment already holds win over the file. */
function loadSettingsFile(candidates: Set<string>) {
  const file = [...candidates].find(existsSync);
  if (!file) return console.warn('[env] no .env file found in:', [...candidates].join(', '));
  const text = readFileSync(file, 'utf8').replace(/^\uFEFF/, ''); // Windows' own editor can put this mark before it
  for (const [name, value] of Object.entries(parseEnv(text))) process.env[name] ??= value;
  console.log('[env] loaded from', file);
}
