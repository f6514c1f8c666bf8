/*
 * Reads the source files as text and checks which of them load which. `loadedFiles` turns the
 * imports of a file into project paths, and `folderOf` tells whether a path lies in a folder; the
 * tests combine the two with the tables of allowed folders and shell parts. Offenders are gathered
 * in a list that must be empty, so a failure names them.
 */
import { readFileSync } from 'node:fs';
import { dirname, join } from 'node:path/posix';
import { expect, test } from 'vitest';
import { projectFiles } from './support/project-files.ts';

/** What each folder may load besides its own files. Types may come from anywhere. */
const MAY_LOAD: Record<string, string[]> = {
  'db/schema': [],
  db: [],
  'host/bridge.ts': ['host/packing.ts', 'host/wire.ts', 'common/clock.ts'],
  'host/desktop': [],
  'host/update': ['host/files.ts', 'host/launch.ts'],
  'host/lib': [
    'host/files.ts',
    'host/launch.ts',
    'host/settings.ts',
    'host/update',
    'common',
    'db',
    'locales',
  ],
  'host/handlers/index.ts': ['host/handlers'],
  'host/handlers/*': ['host/settings.ts', 'host/lib', 'common', 'db'],
  'ui/shell': ['host/bridge.ts', 'host/settings.ts', 'ui/styles', 'common'],
  'ui/pages/*': ['ui/pages/*/index.ts', 'ui/shell', 'ui/styles', 'common'],
  ui: ['host/settings.ts', 'common'],
  host: ['common', 'db', 'package.json'],
  common: ['locales'],
  locales: [],
};

/** Each part of `ui/shell` may only load earlier ones. A listed file doesn't count as part of its folder. */
const SHELL_PARTS = [
  'data/line.ts',
  'data/outdated.ts',
  'data/api.ts',
  'data/addresses.ts',
  'data/preferences.ts',
  'contexts',
  'display',
  'kit',
  'data',
  'contexts/session.tsx',
  'layout',
];

const files = projectFiles('{common,db,host,ui,locales}/**/*.{ts,tsx}').filter(
  file => !/\.test\.tsx?$/.test(file),
);

test('every file loads only what its folder may', () => {
  const strays = files.flatMap(file =>
    loadedFiles(file)
      .filter(target => !mayLoad(file, target))
      .map(target => `${file} loads ${target}`),
  );
  expect(strays).toEqual([]);
});

test('the parts of the shell load each other in one direction', () => {
  const placeOf = (file: string) => {
    // A listed file takes its own place before its folder is considered: `data/api.ts` is 2,
    // another file in `data` is 8. Whatever isn't listed gets -1, so loading something outside the
    // shell is never out of order here, but an unlisted shell file may load no listed part.
    const apart = SHELL_PARTS.indexOf(file.replace('ui/shell/', ''));
    return apart < 0 ? SHELL_PARTS.findIndex(part => folderOf(file, `ui/shell/${part}`)) : apart;
  };
  const strays = files
    .filter(file => folderOf(file, 'ui/shell'))
    .flatMap(file => loadedFiles(file).map(target => ({ file, target })))
    .filter(({ file, target }) => placeOf(target) > placeOf(file));
  expect(strays).toEqual([]);
});

test('no family of pages loads itself by way of others', () => {
  const familyOf = (file: string) => folderOf(file, 'ui/pages/*') ?? '';
  // Files outside the pages have the family `''` and drop out, as do loads within one family.
  const loads = files
    .flatMap(file => loadedFiles(file).map(target => ({ from: familyOf(file), to: familyOf(target) })))
    .filter(({ from, to }) => from && to && from !== to);
  const next = (family: string) => new Set(loads.filter(({ from }) => from === family).map(({ to }) => to));
  // A walk stops at the first family it meets again, so it always ends. Two families that load
  // each other are reported from both sides, as `a > b > a` and `b > a > b`.
  const circlesFrom = (family: string, way: string[]): string[] =>
    way.includes(family)
      ? [[...way, family].join(' > ')]
      : [...next(family)].flatMap(other => circlesFrom(other, [...way, family]));
  expect([...new Set(files.map(familyOf))].flatMap(family => circlesFrom(family, []))).toEqual([]);
});

test('every instant comes from the clock of the centre, not from this computer', () => {
  // `new Date(value)` passes, since it only converts. The search covers the whole text, so a
  // mention in a comment counts too.
  const strays = files.filter(
    file =>
      !/^common\/clock|^host\/desktop/.test(file) &&
      /new Date\(\)|Date\.now/.test(readFileSync(file, 'utf8')),
  );
  expect(strays).toEqual([]);
});

function loadedFiles(file: string) {
  // Takes static imports and exports, also over several lines, and `import()` calls, but no
  // `import type`. Only paths that begin with a dot are captured, so packages don't count. In
  // `host/lib/a.ts`, `'../files.ts'` becomes `host/files.ts`.
  const imports = readFileSync(file, 'utf8').matchAll(
    /^(?:import|export) (?!type )(?:[^;]*? from )?'(\.[^']*)'|\bimport\('(\.[^']*)'\)/gm,
  );
  return [...imports].map(([, fixed, later]) => join(dirname(file), fixed ?? later ?? ''));
}

function mayLoad(file: string, target: string) {
  // The first matching entry wins, so in `MAY_LOAD` a narrow folder must stand before the wider
  // one: `host/lib` before `host`.
  const [folder = '', allowed = []] =
    Object.entries(MAY_LOAD).find(([folder]) => folderOf(file, folder)) ?? [];
  // The matched text, not the pattern: a file in `ui/pages/groups` may load all of
  // `ui/pages/groups`, but of another family only its `index.ts`.
  const own = folderOf(file, folder);
  return [own, ...allowed].some(place => place && folderOf(target, place));
}

/** The part of the file's path that matches `folder`, in which `*` stands for any one name. */
function folderOf(file: string, folder: string) {
  // The lookahead ends a match at a whole name, so `db` doesn't match `dbx/a.ts`. `replace`
  // changes only the first `*`, so a pattern can hold one.
  return new RegExp(`^${folder.replace('*', '[^/]+')}(?=/|$)`).exec(file)?.[0];
}
