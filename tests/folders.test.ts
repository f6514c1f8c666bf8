import { globSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';

/** What the code of a folder may load from the rest of the project, besides its own folder. Types are free. */
const MAY_LOAD: Record<string, string[]> = {
  'db/schema': [],
  db: [],
  'host/bridge.ts': ['host/packing.ts', 'host/wire.ts'],
  'host/desktop': [],
  'host/update': ['host/settings.ts'],
  'host/lib': ['host/settings.ts', 'host/update', 'common', 'db', 'locales'],
  'host/handlers/index.ts': ['host/handlers'],
  'host/handlers/*': ['host/settings.ts', 'host/lib', 'common', 'db'],
  'ui/shell': ['host/bridge.ts', 'host/settings.ts', 'ui/styles', 'common'],
  'ui/pages/*': ['ui/shell', 'ui/styles', 'common'],
  ui: ['host/settings.ts', 'common'],
  host: ['db', 'package.json'],
  common: ['locales'],
  locales: [],
};

test('every file loads only what its folder may', () => {
  const files = globSync('{common,db,host,ui,locales}/**/*.{ts,tsx}').filter(
    file => !/\.test\.tsx?$/.test(file),
  );
  const strays = files.flatMap(file =>
    loadedFiles(file)
      .filter(target => !mayLoad(file, target))
      .map(target => `${file} loads ${target}`),
  );
  expect(strays).toEqual([]);
});

function loadedFiles(file: string) {
  const imports = readFileSync(file, 'utf8').matchAll(
    /^(?:import|export) (?!type )(?:[^;]*? from )?'(\.[^']*)'|\bimport\('(\.[^']*)'\)/gm,
  );
  return [...imports].map(([, fixed, later]) => join(dirname(file), fixed ?? later ?? ''));
}

function mayLoad(file: string, target: string) {
  const [folder = '', allowed = []] =
    Object.entries(MAY_LOAD).find(([folder]) => folderOf(file, folder)) ?? [];
  const own = folderOf(file, folder);
  return [own, ...allowed].some(place => place && folderOf(target, place));
}

/** The folder of that name that the file is in; a star stands for any one folder. */
function folderOf(file: string, folder: string) {
  return new RegExp(`^${folder.replace('*', '[^/]+')}(?=/|$)`).exec(file)?.[0];
}
