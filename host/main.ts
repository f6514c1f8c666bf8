import { existsSync } from 'node:fs';
import { join } from 'node:path';
import manifest from '../package.json' with { type: 'json' };
import { createDesktop } from './desktop/create.ts';
import { hasDisplay } from './desktop/system.ts';
import { setDesktop } from './lib/installation/desktop.ts';
import { openPort } from './port.ts';

const root = join(import.meta.dirname, '..');

// Mail, messages and polls go on beside the window: one that fails unheard must not end the day's work.
// The trace only: an error's other fields can carry passwords, tokens and rows.
process.on('unhandledRejection', error =>
  console.error('[unhandled]', error instanceof Error ? error.stack : 'failed without an error'),
);

start().catch(error => {
  console.error('[start]', error);
  process.exit(1);
});

/** The browser takes longest to start: it is on its way before the rest of the application is loaded. */
async function start() {
  const resources = process.env.MORVELO_RESOURCES ?? root;
  loadSettingsFile(new Set([join(resources, '.env'), join(root, '.env')]));

  const desktop = createDesktop({
    name: manifest.productName,
    version: manifest.version,
    icon: join(root, 'host/desktop/icon.png'),
    packaged: process.env.MORVELO_RESOURCES !== undefined,
    resources,
    userData: process.env.MORVELO_USER_DATA,
  });
  setDesktop(desktop);
  const application = () => import('./application.ts');
  const isFirst = await desktop.acquireSingleInstanceLock(async () => (await application()).focusWindow());
  if (!isFirst) process.exit(0);

  // Tests and a computer without a display have no window: they open the page in a browser of their own.
  const windowless = process.env.MORVELO_WINDOW === 'none' || !hasDisplay();
  const port = await openPort(join(desktop.userData, 'port'));
  if (!windowless) desktop.warmUp(port.blankPage);
  const { run } = await application();
  await run(port, { windowless });
}

/** Values that the environment already holds win over the file. */
function loadSettingsFile(candidates: Set<string>) {
  const file = [...candidates].find(existsSync);
  if (!file) return console.warn('[env] no .env file found in:', [...candidates].join(', '));
  process.loadEnvFile(file);
  console.log('[env] loaded from', file);
}
