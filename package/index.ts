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
const manifestFile = normalizePath(join(root, 'package.json')); // as the build names it
const { name, productName } = manifest;

interface Packaging {
  version: string;
  output: string;
  /** Signs the list of releases; the build trusts its public half. */
  key: KeyObject;
  /** From 1, quick, to 19, small. */
  compression?: number;
}

/**
 * Makes a self-contained application for this machine's own platform and answers its folder: the launcher, the
 * resources, and the versions beside the file that names the current one. Updates bring further versions.
 */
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

/** Packs the application and puts it on the release feed, a folder that any web server can serve. */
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

/** A version holds its own Node.js, the host in a few files, the built screens, and the packages that are no JavaScript. */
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

/** Its symbols, of use to nobody there, are a seventh of it. Only on Linux does it carry them without being signed. */
async function copyNode(folder: string) {
  const program = join(folder, basename(process.execPath));
  await cp(process.execPath, program);
  if (process.platform === 'linux' && ensureProgram('strip', 'binutils')) execFileSync('strip', [program]);
}

/** Node.js's own lies in this folder, as not every system's package of it has one. */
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
 * The list goes on from the one that is published, or from a copy of it: each system is packaged on a computer of its
 * own, which knows nothing of the others' releases, and the last list to be uploaded counts for all.
 */
export async function takePublishedList(source: string, { output, key }: Packaging) {
  const list = /^https?:/.test(source) ? await fetchList(source) : await readFile(source, 'utf8');
  if (!list) return;
  readReleaseList(list, createPublicKey(key)); // fails for another's
  const feed = join(output, 'releases');
  await mkdir(feed, { recursive: true });
  await writeFile(join(feed, RELEASE_LIST), list);
}

/** Nothing before the first release. */
async function fetchList(url: string) {
  const response = await fetch(url).catch(cause => {
    throw new Error(`The published list of releases cannot be reached at ${url}`, { cause });
  });
  if (response.status === 404) return null;
  if (!response.ok) throw new Error(`${url}, the published list of releases, answered ${response.status}`);
  return response.text();
}

/** An installation takes what is newer than itself. Whoever forgot that would publish a release for nobody. */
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

/** What the application works with. The web applications' own tables are none of its business. */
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
  // Nobody takes an older one any more: its columns would only make the list long.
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
