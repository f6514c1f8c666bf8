import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';

const ROOT = join(import.meta.dirname, '../..');
const SOURCES = [
  'ui',
  'common',
  'locales',
  'host/bridge.ts',
  'host/packing.ts',
  'host/settings.ts',
  'host/wire.ts',
  'vite.config.ts',
  'package-lock.json',
];

/** Does nothing if no source file has changed since the last build. */
export async function buildScreens() {
  const built = await changedAt('dist/ui/index.html').catch(() => 0);
  const sources = await Promise.all(SOURCES.map(newestChange));
  if (Math.max(...sources) < built) return;
  const { build } = await import('vite');
  const { NODE_ENV = '' } = process.env;
  process.env.NODE_ENV = 'production'; // a test runner's value would build React's slow development version
  // Old files are kept, because open pages may still load them.
  await build({
    configFile: join(ROOT, 'vite.config.ts'),
    root: join(ROOT, 'ui'),
    logLevel: 'warn',
    build: { emptyOutDir: false },
  });
  process.env.NODE_ENV = NODE_ENV;
}

async function newestChange(source: string): Promise<number> {
  const inside = await readdir(join(ROOT, source), { recursive: true }).catch(() => []);
  const changes = await Promise.all([source, ...inside.map(name => join(source, name))].map(changedAt));
  return Math.max(...changes);
}

const changedAt = async (path: string) => (await stat(join(ROOT, path))).mtimeMs;
