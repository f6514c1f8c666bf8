/*
 * Drives one Updater against a local server that plays the feed and checks what ends up in a
 * temporary installation of 1.9.0. A test signs a list, hands it to `outcome` together with the
 * archive to serve, and compares the single text that comes back, which is a version,
 * `not-available` or an error. Installation, server and updater are shared, and files such as
 * `newest-seen` carry over, so the tests depend on their order and later ones offer higher
 * versions. A new Updater with the same options stands for the next start of the application.
 */
import { createHash, generateKeyPairSync } from 'node:crypto';
import { readdirSync, statSync } from 'node:fs';
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { createServer, type IncomingMessage } from 'node:http';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { zstdCompressSync } from 'node:zlib';
import { packTar } from 'modern-tar';
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { listen } from '../../local/stand-ins/listen.ts';
import { PLATFORM, RELEASE_LIST, type Release, signReleaseList } from './feed.ts';
import { Updater } from './index.ts';

const maker = generateKeyPairSync('ed25519');
/**
 * The updater is given only the maker's public key, so a list signed with this pair must be
 * refused.
 */
const stranger = generateKeyPairSync('ed25519');
const signed = (releases: Release[], { privateKey } = maker) => signReleaseList(releases, privateKey);

const files = new Map<string, string | Buffer>();
/** The number of bytes after which the connection breaks. */
let breaksAfter = Number.POSITIVE_INFINITY;
/**
 * When false, the server ignores the Range header and sends the whole file with status 200.
 */
let knowsRanges = true;
const server = createServer((request, response) => {
  // A file that isn't there counts as empty, and an empty one is answered with 404.
  const content = Buffer.from(files.get(request.url?.slice(1) ?? '') ?? '');
  // `bytes=100-` gives 100, and the answer is then 206 with everything from byte 100 on. Without
  // the header it is 0, the whole file.
  const start = knowsRanges ? Number(/^bytes=(\d+)-$/.exec(request.headers.range ?? '')?.[1] ?? 0) : 0;
  const rest = content.subarray(start);
  response.writeHead(content.length ? (start ? 206 : 200) : 404, { 'Content-Length': rest.length });
  if (request.url !== '/archive' || rest.length <= breaksAfter) return void response.end(rest);
  // The header has promised the full length, so the client can tell that the rest is lacking. The
  // connection is cut only once some bytes have reached the disk; otherwise there might be nothing
  // to go on from.
  response.write(rest.subarray(0, breaksAfter));
  void vi.waitUntil(() => begunArchive()).finally(() => response.destroy());
});
/** The file of a download that has begun. */
function begunArchive() {
  // The file may exist before its first bytes arrive, so an empty one doesn't count as begun.
  const versions = join(installation, 'versions');
  const archives = readdirSync(versions).filter(name => name.endsWith('.download'));
  return archives.map(name => join(versions, name)).find(file => statSync(file).size > 0);
}

/** A release whose Node.js is a shell script, which decides how the trial ends. */
async function archive(name: string, { version = '1.10.0', script = '[ "$2" = --trial ]' } = {}) {
  // The size has to be in bytes, which equals the length here only because the contents are plain
  // ASCII.
  const entry = (name: string, body: string) => ({ header: { name, mode: 0o755, size: body.length }, body });
  // The trial starts this with the program's path first and the trial flag second. The default
  // script therefore succeeds only if it really is called for a trial, as its test is also its
  // exit code.
  const node = `application/versions/${version}/${basename(process.execPath)}`;
  return zstdCompressSync(await packTar([entry(name, 'new'), entry(node, `#!/bin/sh\n${script}`)]));
}

let installation: string;
let good: Buffer;
let options: ConstructorParameters<typeof Updater>[0];
let updater: Updater;
let findMissing: typeof options.findMissing = async () => [];

beforeAll(async () => {
  good = await archive('application/versions/1.10.0/host/main.mjs');
  installation = await mkdtemp(join(tmpdir(), 'installation-'));
  await mkdir(join(installation, 'versions/1.9.0/host'), { recursive: true });
  await writeFile(join(installation, 'versions/1.9.0/host/main.mjs'), 'old');
  await writeFile(join(installation, 'current'), '1.9.0');
  options = {
    installation,
    version: '1.9.0',
    feed: `http://127.0.0.1:${await listen(server)}`,
    publicKey: maker.publicKey.export({ type: 'spki', format: 'pem' }).toString(),
    // Looks the variable up at each call, so a test can replace `findMissing` after the updater
    // has been made.
    findMissing: columns => findMissing(columns),
    quit() {},
  };
  updater = new Updater(options);
});
afterAll(async () => {
  server.close();
  await rm(installation, { recursive: true });
});

const installed = (file: string) => readFile(join(installation, file), 'utf8');

function release(content: Buffer, version = '1.10.0'): Release {
  const sha512 = createHash('sha512').update(content).digest('hex');
  return { version, date: '', platform: PLATFORM, file: 'archive', size: content.length, sha512 };
}

/** Publishes a release and checks for updates. Returns the result. */
function outcome(list: string, content = good) {
  files.set(RELEASE_LIST, list).set('archive', content);
  // The updater lives through many calls, and listeners of an earlier one that never fired would
  // still be attached.
  updater.removeAllListeners();
  // Whichever event comes first decides. The listeners must be there before the check begins.
  return new Promise<string>(resolve => {
    updater.once('not-available', () => resolve('not-available'));
    updater.once('downloaded', ({ version }) => resolve(version));
    updater.once('error', (error: NodeJS.ErrnoException) => resolve(`${error.code}: ${error.message}`));
    void updater.check();
  });
}

/**
 * What is left out falls back to a sound offer of 1.10.0, so each entry shows only what is wrong
 * with it.
 */
interface Offer {
  releases?: Release[];
  list?: string;
  content?: Buffer;
  told: RegExp;
}
/**
 * The order counts: 1.9.1 is newer than the running version and is refused only because an earlier
 * entry has shown a properly signed list with 1.10.0.
 */
const refusals: Record<string, () => Offer | Promise<Offer>> = {
  'the running version': () => ({ releases: [release(good, '1.9.0')], told: /^not-available$/ }),
  'an older version': () => ({ releases: [release(good, '1.2.0')], told: /^not-available$/ }),
  'a version for another system': () => ({
    releases: [{ ...release(good), platform: 'another' }],
    told: /^not-available$/,
  }),
  'a list signed by someone else': () => ({
    list: signed([release(good)], stranger),
    told: /signature/,
  }),
  'a list changed after signing': () => ({
    list: signed([release(good)]).replace('1.10.0', '1.11.0'),
    told: /signature/,
  }),
  'an archive changed on its way': () => ({ content: Buffer.from(good).fill(0, 20), told: /tampered/ }),
  'an archive cut short': () => ({ content: good.subarray(0, -9), told: /broke off/ }),
  'an archive that goes on': () => ({ content: Buffer.concat([good, good]), told: /tampered/ }),
  'a list older than one seen before': () => ({ releases: [release(good, '1.9.1')], told: /older than one/ }),
  'an archive without the program': async () => {
    // The list is signed for this very content, so size and digest agree and the refusal must come
    // from what the archive holds.
    const content = await archive('application/versions/1.10.0/another');
    return { releases: [release(content)], content, told: /ENOENT/ };
  },
  'an archive that writes elsewhere': async () => {
    // The path climbs out of the version's folder and resolves to `application/current`. Size and
    // digest are right here too, so only the check of the path can stop it.
    const content = await archive('application/versions/1.10.0/../../current');
    return { releases: [release(content)], content, told: /outside/ };
  },
};

test.each(Object.entries(refusals))('%s changes nothing', async (_, offer) => {
  const { releases = [release(good)], list = signed(releases), content, told } = await offer();
  expect(await outcome(list, content)).toMatch(told);
  // Still without a second line, so the file wasn't rewritten with the same version either.
  expect(await installed('current')).toBe('1.9.0');
  expect(await installed('versions/1.9.0/host/main.mjs')).toBe('old');
});

test('a version that does not run here gives way, and is fetched again only by hand', async () => {
  // The trial ends with code 1 both times it is run. The program itself did run, so the version is
  // set aside for this system and not just for the day.
  const broken = await archive('application/versions/1.10.0/host/main.mjs', { script: 'exit 1' });
  const list = signed([release(broken)]);
  expect(await outcome(list, broken)).toMatch(/does not run/);
  expect(await installed('current')).toBe('1.9.0');

  const fetched = vi.fn();
  // An `error` event without a listener would be thrown, and the one set by `outcome` has already
  // been used up.
  updater.on('progress', fetched).on('error', () => {});
  await updater.check();
  await updater.download(); // waits for the download that the check began
  expect(fetched).not.toHaveBeenCalled();
  // Now the check fetches nothing by itself, and the call of `download` counts as the user's own
  // wish, which overrides the earlier failure.
  updater.autoDownload = false;
  await updater.check();
  await updater.download();
  expect(fetched).toHaveBeenCalled();
  updater.autoDownload = true;
});

test('an installation that takes no files says so', async () => {
  const kept = join(installation, 'newest-seen');
  // Without `force` this fails if the file doesn't exist, so an earlier test must have left it.
  // The folder put in its place isn't empty and can't be replaced by a file.
  await rm(kept);
  await mkdir(join(kept, 'in the way'), { recursive: true });
  expect(await outcome(signed([release(good)]))).toMatch(/^UPDATE_NOT_SAVED/);
  // From here on the installation no longer remembers which version it has seen.
  await rm(kept, { recursive: true });
});

test('a release waits for its columns, and for a database that may only be out of reach for now', async () => {
  const columns = { groups: ['colour'] };
  const list = signed([{ ...release(good, '1.10.1'), columns }]);
  // An empty archive is answered with 404, so the download error proves that the release got past
  // the check of its columns, without installing anything.
  const offer = () => outcome(list, Buffer.alloc(0));
  const fetched = /^UPDATE_DOWNLOAD_FAILED/;
  // Reports every column asked for as lacking, here `colour`.
  findMissing = async ({ groups = [] }) => groups;
  expect(await offer()).toBe('UPDATE_TABLES_BEHIND: The database lacks colour');
  findMissing = () => Promise.reject(new Error('no connection'));
  // Four starts with four checks each still report the lost connection, sixteen in all. The fifth
  // start goes on to the download at its first check, so it is the starts that count and not the
  // checks.
  for (let start = 1; start < 5; start++) {
    updater = new Updater(options);
    for (let check = 1; check < 5; check++) expect(await offer()).toMatch(/^CONNECTION_LOST/);
  }
  updater = new Updater(options);
  expect(await offer()).toMatch(fetched);
  findMissing = async () => [];
  expect(await offer()).toMatch(fetched);
});

test('a newer version takes the place of all but the running one, and is fetched once', async () => {
  for (const version of ['1.7.0', '1.8.0']) await mkdir(join(installation, 'versions', version));
  const fetched = vi.fn();
  // A second listener beside the server's own, which only counts the requests for the archive.
  server.on('request', ({ url }) => url === '/archive' && fetched());
  const newest = await archive('application/versions/1.11.0/host/main.mjs', { version: '1.11.0' });
  // Both releases point to the same file, but it holds 1.11.0, so choosing 1.10.0 would fail at
  // the digest.
  const list = signed([release(good), release(newest, '1.11.0')]);
  expect(await outcome(list, newest)).toBe('1.11.0');
  expect(await installed('current')).toBe('1.11.0\n1.9.0');
  // The running 1.9.0 has to stay, as it is in use and is what opens if 1.11.0 fails. No
  // unfinished download may be left either.
  expect(await readdir(join(installation, 'versions'))).toEqual(['1.11.0', '1.9.0']);
  expect(await installed('versions/1.11.0/host/main.mjs')).toBe('new');
  // Still runs as 1.9.0, so 1.11.0 is again an update, but the one already unpacked must do.
  updater = new Updater(options); // at the next start
  expect(await outcome(list, newest)).toBe('1.11.0');
  expect(fetched).toHaveBeenCalledOnce();
});

// Each case has its own version, then the Range headers expected at the second start, then what
// happens between the two. In the last one the 100 zeros have the right length, so the download
// first goes on from byte 100, and only after that proves wrong does it begin again without a
// range.
test.each([
  ['goes on where it broke off', '1.12.0', ['bytes=100-'], () => {}],
  [
    'begins again where the server cannot go on',
    '1.13.0',
    ['bytes=100-'],
    () => {
      knowsRanges = false;
    },
  ],
  [
    'begins again when the power has failed and left zeros',
    '1.14.0',
    ['bytes=100-', undefined],
    (begun: string) => writeFile(begun, Buffer.alloc(100)),
  ],
])('a download %s', async (_, version, ranges, happens) => {
  const content = await archive(`application/versions/${version}/host/main.mjs`, { version });
  const list = signed([release(content, version)]);
  // The archive must be longer than this, or the server would send it whole.
  breaksAfter = 100;
  expect(await outcome(list, content)).toMatch(/broke off/);
  breaksAfter = Number.POSITIVE_INFINITY;
  await happens(begunArchive() ?? '');

  const asked: unknown[] = [];
  const note = ({ url, headers }: IncomingMessage) => url === '/archive' && asked.push(headers.range);
  server.on('request', note);
  // Runs even if the test fails, so the next case gets a server that knows ranges and no second
  // listener.
  onTestFinished(() => {
    server.off('request', note);
    knowsRanges = true;
  });
  updater = new Updater(options); // at the next start
  expect(await outcome(list, content)).toBe(version);
  expect(asked).toEqual(ranges);
});
