import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build, preview } from 'vite';
import { afterAll, vi } from 'vitest';
import { closePages, openBrowser, withoutBlur } from './browser.ts';
import { PATIENCE_MS } from './patience.ts';

/** A page with every control of the kit, which needs no host: `await open('?lang=en')` loads it again. */
export async function startGallery() {
  const folder = await mkdtemp(join(tmpdir(), 'gallery-'));
  vi.stubEnv('NODE_ENV', 'production'); // with the test runner's value the page would get React's slow half
  await build({
    logLevel: 'error',
    build: {
      outDir: folder,
      emptyOutDir: true,
      rolldownOptions: { input: join(import.meta.dirname, '../../ui/gallery/index.html') },
    },
  });
  const server = await preview({ build: { outDir: folder }, preview: { port: 0 } });
  const browser = await openBrowser();
  afterAll(async () => {
    await closePages();
    await server.close();
    await rm(folder, { recursive: true });
  });
  const page = await browser.newPage({
    reducedMotion: 'reduce',
    permissions: ['clipboard-read', 'clipboard-write'],
  });
  await withoutBlur(page);
  page.setDefaultTimeout(PATIENCE_MS);
  return { page, open: (choices = '') => page.goto(`${server.resolvedUrls?.local[0]}gallery/${choices}`) };
}
