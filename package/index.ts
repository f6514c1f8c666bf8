import { execFileSync } from 'node:child_process';
import { createHash, createPublicKey, type KeyObject } from 'node:crypto';
import { createReadStream, createWriteStream } from 'node:fs';
import { cp, mkdir, readFile, rename, rm, stat, writeFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { constants, createZstdCompress } from 'node:zlib';
import { toSnakeCase } from 'drizzle-orm/casing';
import { getTableConfig } from 'drizzle-orm/pg-core';
import { packTar } from 'modern-tar/fs';
import { build, normalizePath } from 'vite';
import { tablesWithRights } from '../db/roles.ts';
import { addressSetting } from '../host/settings.ts';
import {
  compareVersions,
  PLATFORM,
  RELEASE_LIST,
  type Release,
  readReleaseList,
  signReleaseList,
} from '../host/update/feed.ts';
import { ensureProgram } from '../local/machine/debian.ts';
import manifest from '../package.json' with { type: 'json' };
import { readReleaseKey } from './key.ts';

const root = join(import.meta.dirname, '..');
const manifestFile = normalizePath(join(root, 'package.json')); // with slashes, as the build names files
const { name, productName } = manifest;

interface Packaging {
  version: string;
  output: string;
  /** The private key for the list of releases. Its public key is built into the application. */
  key: KeyObject;
  /** From 1 (fast) to 19 (small). */
  compression?: number;
}

/** Builds the application for this computer's operating system and processor. Returns its folder. */
export async function buildApplication({ version, output, key }: Packaging) {
  const isMac = process.platform === 'darwin';
  const application = join(output, isMac ? `${productName}.app` : name);
  const installation = isMac ? join(application, 'Contents') : application;
  await rm(application, { recursive: true, force: true });
  await cp(join(import.meta.dirname, process.platform), installation, { recursive: true });
  await cp(join(root, 'host/desktop/icon.png'), join(installation, 'resources/icon.png'));
  await writeFile(join(installation, 'current'), version);
  await buildVersion(join(installation, 'versions', version), version, key);
  return application;
}

/** Returns the folder with the releases, which any web server can serve. */
export async function publishRelease(application: string, packaging: Packaging) {
  const { version, output, key, compression = 19 } = packaging;
  const feed = join(output, 'releases');
  await mkdir(feed, { recursive: true });
  const file = `${name}-${version}-${PLATFORM}.tar.zst`;
  const archive = join(feed, file);
  const content = packTar([{ type: 'directory', source: application, target: basename(application) }]);
  const pack = createZstdCompress({ params: { [constants.ZSTD_c_compressionLevel]: compression } });
  await pipeline(content, pack, createWriteStream(archive));
  const hash = createHash('sha512');
  await pipeline(createReadStream(archive), hash);
  const { size } = await stat(archive);
  const date = new Date().toISOString();
  const sha512 = hash.digest('hex');
  const release = { version, date, platform: PLATFORM, file, size, sha512, columns: usedColumns() };
  await listRelease(join(feed, RELEASE_LIST), release, key);
  return feed;
}

/** Contains Node.js, the host, the screens, and the packages with native code, which can't be bundled. */
async function buildVersion(folder: string, version: string, key: KeyObject) {
  const publicKey = createPublicKey(key).export({ type: 'spki', format: 'pem' });
  await Promise.all([
    build({
      root,
      configFile: false,
      logLevel: 'warn',
      publicDir: false,
      define: { 'process.env.UPDATE_PUBLIC_KEY': JSON.stringify(publicKey) },
      plugins: [
        {
          name: 'version',
          load: id => (id === manifestFile ? JSON.stringify({ name, productName, version }) : null),
        },
      ],
      ssr: { noExternal: true },
      build: {
        ssr: 'host/main.ts',
        outDir: join(folder, 'host'),
        emptyOutDir: true,
        license: { fileName: 'licenses.md' },
        target: 'node24',
        rolldownOptions: {
          external: [/^@napi-rs\//, 'pg-native', 'bufferutil', 'utf-8-validate'],
          output: { entryFileNames: 'main.mjs', chunkFileNames: '[name]-[hash].mjs' },
        },
      },
    }),
    cp(join(root, 'dist/ui'), join(folder, 'dist/ui'), { recursive: true }),
    cp(join(root, 'node_modules/@napi-rs'), join(folder, 'node_modules/@napi-rs'), { recursive: true }),
    copyNode(folder),
  ]);
  await cp(join(root, 'host/desktop/icon.png'), join(folder, 'host/desktop/icon.png'));
  await collectLicenses(folder);
}

/** Without its symbols Node.js is a seventh smaller. Elsewhere it is signed, and removing them breaks the signature. */
async function copyNode(folder: string) {
  const program = join(folder, basename(process.execPath));
  await cp(process.execPath, program);
  if (process.platform === 'linux' && ensureProgram('strip', 'binutils')) execFileSync('strip', [program]);
}

/** The licence of Node.js is kept in this project, because not every system installs it. */
async function collectLicenses(folder: string) {
  const licenses = join(folder, 'licenses');
  await cp(join(import.meta.dirname, 'licenses'), licenses, { recursive: true });
  await Promise.all([
    cp(join(root, 'ui/styles/fonts/LICENSE.txt'), join(licenses, 'fonts.txt')),
    rename(join(folder, 'host/licenses.md'), join(licenses, 'host.md')),
    rename(join(folder, 'dist/ui/licenses.md'), join(licenses, 'screens.md')),
  ]);
}

/**
 * New releases are added to the published list, or to a copy of it. Each system's releases are packaged on another
 * computer, and the list that is uploaded last replaces the others.
 */
export async function takePublishedList(source: string, { output, key }: Packaging) {
  const list = /^https?:/.test(source) ? await fetchList(source) : await readFile(source, 'utf8');
  if (!list) return;
  readReleaseList(list, createPublicKey(key)); // fails if another key has signed it
  const feed = join(output, 'releases');
  await mkdir(feed, { recursive: true });
  await writeFile(join(feed, RELEASE_LIST), list);
}

/** Null before the first release. */
async function fetchList(url: string) {
  const response = await fetch(url).catch(cause => {
    throw new Error(`The published list of releases cannot be reached at ${url}`, { cause });
  });
  if (response.status === 404) return null;
  if (!response.ok) throw new Error(`${url}, the published list of releases, answered ${response.status}`);
  return response.text();
}

/** Installations only take newer versions, so nobody would get a release with an old number. */
async function assertNewer({ version, output, key }: Packaging) {
  const releases = await readPublished(join(output, 'releases', RELEASE_LIST), key);
  const last = releases.find(
    release => release.platform === PLATFORM && compareVersions(release.version, version) >= 0,
  );
  if (!last) return;
  throw new Error(
    `Version ${last.version} is published already, and no installation would take ${version} after it: raise \`version\` in package.json.`,
  );
}

/** Without the tables that only the web applications use. */
function usedColumns() {
  const tables = tablesWithRights.filter(({ rights }) => rights).map(({ table }) => getTableConfig(table));
  return Object.fromEntries(
    tables.map(({ name, columns }) => [name, columns.map(column => toSnakeCase(column.name))]),
  );
}

async function readPublished(listFile: string, key: KeyObject) {
  const text = await readFile(listFile, 'utf8').catch(() => null);
  return text ? readReleaseList(text, createPublicKey(key)) : [];
}

async function listRelease(listFile: string, release: Release, key: KeyObject) {
  const published = await readPublished(listFile, key);
  // Only the newest version of a system is installed, so the others' columns aren't needed.
  const others = published.map(({ columns, ...other }) =>
    other.platform === release.platform ? other : { ...other, columns },
  );
  await writeFile(`${listFile}.new`, signReleaseList([release, ...others], key));
  await rename(`${listFile}.new`, listFile);
}

if (import.meta.main) {
  const packaging = { version: manifest.version, output: join(root, 'dist'), key: readReleaseKey() };
  const isFeedKnown = Boolean(process.env.UPDATE_FEED_URL);
  const source = process.argv[2] ?? (isFeedKnown && `${addressSetting('UPDATE_FEED_URL')}/${RELEASE_LIST}`);
  if (source) await takePublishedList(source, packaging);
  else console.warn('Without UPDATE_FEED_URL, the list has the releases of this computer only.');
  await assertNewer(packaging);
  await build({ root: join(root, 'ui'), configFile: join(root, 'vite.config.ts') }); // the screens
  const application = await buildApplication(packaging);
  console.log(`Application: ${application}`);
  console.log(`Release feed: ${await publishRelease(application, packaging)}`);
}
