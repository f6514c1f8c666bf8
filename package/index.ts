import {
  createHash,
  createPrivateKey,
  createPublicKey,
  generateKeyPairSync,
  type KeyObject,
} from 'node:crypto';
import { createReadStream, createWriteStream } from 'node:fs';
import { cp, mkdir, readFile, rename, rm, stat, writeFile } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { createGzip } from 'node:zlib';
import { packTar } from 'modern-tar/fs';
import { build } from 'vite';
import { PLATFORM, RELEASE_LIST, readReleaseList, signReleaseList } from '../host/update/feed.ts';
import manifest from '../package.json' with { type: 'json' };

const root = join(import.meta.dirname, '..');
const manifestFile = join(root, 'package.json');
const { name, productName } = manifest;

interface Packaging {
  version: string;
  output: string;
  /** Signs the list of releases; the build trusts its public half. */
  key: KeyObject;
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
export async function publishRelease(application: string, { version, output, key }: Packaging) {
  const feed = join(output, 'releases');
  const archive = join(feed, `${name}-${version}-${PLATFORM}.tar.gz`);
  await mkdir(feed, { recursive: true });
  await pipeline(
    packTar([{ type: 'directory', source: application, target: basename(application) }]),
    createGzip(),
    createWriteStream(archive),
  );
  await listRelease(archive, version, key);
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
        target: 'node24',
        rolldownOptions: {
          external: [/^@napi-rs\//, 'pg-native', 'bufferutil', 'utf-8-validate'],
          output: { entryFileNames: 'main.mjs', chunkFileNames: '[name]-[hash].mjs' },
        },
      },
    }),
    cp(join(root, 'dist/ui'), join(folder, 'dist/ui'), { recursive: true }),
    cp(join(root, 'node_modules/@napi-rs'), join(folder, 'node_modules/@napi-rs'), { recursive: true }),
    cp(process.execPath, join(folder, basename(process.execPath))),
  ]);
  await cp(join(root, 'host/desktop/icon.png'), join(folder, 'host/desktop/icon.png'));
}

/** An earlier build of the same version gives way. */
async function listRelease(archive: string, version: string, key: KeyObject) {
  const listFile = join(dirname(archive), RELEASE_LIST);
  const published = await readFile(listFile, 'utf8').catch(() => null);
  const { releases } = published ? readReleaseList(published, createPublicKey(key)) : { releases: [] };

  const hash = createHash('sha512');
  await pipeline(createReadStream(archive), hash);
  const date = new Date().toISOString();
  const release = {
    version,
    date,
    platform: PLATFORM,
    file: basename(archive),
    size: (await stat(archive)).size,
    sha512: hash.digest('hex'),
  };
  const others = releases.filter(other => other.version !== version || other.platform !== PLATFORM);
  await writeFile(`${listFile}.new`, signReleaseList({ date, releases: [release, ...others] }, key));
  await rename(`${listFile}.new`, listFile);
}

/** The key that RELEASE_KEY_FILE names. Without one a first build makes its own, so that it can be tried. */
async function releaseKey() {
  const file = process.env.RELEASE_KEY_FILE ?? join(root, '.data/release-key.pem');
  const saved = await readFile(file, 'utf8').catch(() => null);
  if (saved) return createPrivateKey(saved);
  if (process.env.RELEASE_KEY_FILE) throw new Error(`No signing key in ${file}`);

  const { privateKey } = generateKeyPairSync('ed25519');
  await mkdir(dirname(file), { recursive: true });
  await writeFile(file, privateKey.export({ type: 'pkcs8', format: 'pem' }), { mode: 0o600 });
  console.log(`Made a signing key in ${file}. Installations take updates from its owner only: keep it.`);
  return privateKey;
}

if (import.meta.main) {
  const packaging = { version: manifest.version, output: join(root, 'dist'), key: await releaseKey() };
  const application = await buildApplication(packaging);
  console.log(`Application: ${application}`);
  console.log(`Release feed: ${await publishRelease(application, packaging)}`);
}
