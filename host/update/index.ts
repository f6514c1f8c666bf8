import { createHash, randomBytes } from 'node:crypto';
import { EventEmitter } from 'node:events';
import { createReadStream, createWriteStream, existsSync, statSync } from 'node:fs';
import { access, mkdir, open, readdir, rename, rm } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { text } from 'node:stream/consumers';
import { pipeline } from 'node:stream/promises';
import { createZstdDecompress } from 'node:zlib';
import { onceFree, readText, removeFile, replaceFile } from '../files.ts';
import { PROGRAM } from '../launch.ts';
import {
  type Columns,
  compareVersions,
  PLATFORM,
  RELEASE_LIST,
  type Release,
  readReleaseList,
  UpdateError,
} from './feed.ts';
import { isInUse, takeTurn } from './in-use.ts';
import { startVersion } from './succession.ts';
import { assertFit, tryVersion } from './trial.ts';
import { ARCHIVE, filesOf, findBegun, neededVersions, versionOf, versionsInTurn } from './versions.ts';

interface UpdaterOptions {
  /**
   * The installation's folder. It holds the installed versions side by side in `versions`, and the file `current`
   * with the name of the folder that the launcher starts.
   */
  installation: string;
  /** The running version. */
  version: string;
  /** Address of the folder with the releases. */
  feed: string;
  /** What the list of releases must be signed with, in PEM form. */
  publicKey: string;
  /** Names those of the columns that the database lacks; rejects when it is out of reach. */
  findMissing(columns: Columns): Promise<string[]>;
  /** Ends the application as its user would. */
  quit(): void;
}

export interface Progress {
  percent: number;
  bytesPerSecond: number;
  transferred: number;
  total: number;
}

interface UpdaterEvents {
  checking: [];
  /** By the feed, whatever comes of it. */
  answered: [];
  available: [Release];
  'not-available': [];
  progress: [Progress];
  downloaded: [Release];
  error: [Error];
}

/** In the streams' own small pieces, each of which waits its turn, a busy computer takes three times as long. */
const PIECE = 1024 * 1024;

/** In a row. Who can't work opens the application again and again. */
const UNANSWERED_STARTS = 5;

/** The folder of the running version. */
const RUNNING = basename(dirname(process.execPath));

/**
 * Keeps an installation current from a folder of signed releases. Everything new lies beside the running version
 * until one rename makes it the one that is to follow, so whatever breaks off before leaves the installation as it
 * was, and nothing after it is lost. Several users of a computer can share an installation, each with an updater.
 * What fails is told by the event `error`, with a code for its reason; no method rejects.
 */
export class Updater extends EventEmitter<UpdaterEvents> {
  /** Download what a check finds. */
  autoDownload = true;

  readonly #options: UpdaterOptions;
  #offered: Release | null = null;
  #ready: Release | null = null;
  #downloading: Promise<void> | null = null;
  #restart = false;
  #isUnanswered = false;

  constructor(options: UpdaterOptions) {
    super();
    this.#options = options;
    // Not before: the next version needs our lock and our port.
    process.once('exit', () => this.#restart && startVersion(this.#current).unref());
  }

  /** Settles when the feed has answered; an automatic download then goes on by itself. */
  async check() {
    this.emit('checking');
    this.#offered = null;
    try {
      this.#offered = await this.#findUpdate();
    } catch (error) {
      return this.#fail(error as Error);
    }
    if (!this.#offered) return void this.emit('not-available');
    this.emit('available', this.#offered);
    if (this.autoDownload) void this.download();
  }

  /** Downloads the offered version; a second call joins the download under way. */
  download(): Promise<void> {
    this.#downloading ??= this.#download()
      .catch(error => this.#fail(error))
      .finally(() => {
        this.#downloading = null;
      });
    return this.#downloading;
  }

  /** Ends the application and starts the downloaded version. */
  quitAndInstall() {
    if (!this.#ready) return;
    this.#restart = true;
    this.#options.quit();
  }

  /** What has no code of ours comes from the disk. */
  #fail(error: Error) {
    const reason =
      error instanceof UpdateError
        ? error
        : new UpdateError('UPDATE_NOT_SAVED', error.message, { cause: error });
    this.emit('error', reason);
  }

  get #files() {
    return filesOf(this.#options.installation);
  }

  get #current() {
    return join(this.#options.installation, 'versions', readText(this.#files.current));
  }

  async #findUpdate(): Promise<Release | null> {
    const { installation, version, feed, publicKey } = this.#options;
    const list = await get(`${feed}/${RELEASE_LIST}`, { signal: AbortSignal.timeout(30_000) })
      .then(({ body }) => text(body))
      .catch(cause => {
        throw new UpdateError('UPDATE_FEED_AWAY', 'The release feed cannot be reached', { cause });
      });
    const { releases } = readReleaseList(list, publicKey);
    this.emit('answered');
    const [newest] = releases
      .filter(release => release.platform === PLATFORM)
      .sort((a, b) => compareVersions(b.version, a.version));
    if (!newest || compareVersions(newest.version, version) <= 0) return null;

    // Without this, an old list with its good signature could offer a version whose faults are known.
    const seenFile = join(installation, 'newest-seen');
    const change = compareVersions(newest.version, readText(seenFile));
    if (change < 0)
      throw new UpdateError('UPDATE_LIST_REFUSED', 'The list of releases is older than one seen before');
    if (change > 0) replaceFile(seenFile, newest.version);
    if (!this.#isInstalled(newest)) await this.#assertWelcome(newest);
    return newest;
  }

  async #assertWelcome({ version, columns = {} }: Release) {
    // Who asks for it by hand gets it: the reason may be gone.
    if (this.autoDownload) assertFit(version, this.#files.failures);
    const missing = await this.#findMissing(columns);
    if (missing.length > 0)
      throw new UpdateError('UPDATE_TABLES_BEHIND', `The database lacks ${missing.join(', ')}`);
  }

  /** Without a connection nothing is decided, until it may well be this version that can't connect. */
  async #findMissing(columns: Columns) {
    const countFile = join(this.#options.installation, 'unanswered');
    try {
      const missing = await this.#options.findMissing(columns);
      removeFile(countFile);
      return missing;
    } catch (cause) {
      const count = Number(readText(countFile)) + Number(!this.#isUnanswered);
      this.#isUnanswered = true;
      replaceFile(countFile, String(count));
      if (count >= UNANSWERED_STARTS) return [];
      throw new UpdateError('CONNECTION_LOST', 'The database cannot be asked whether it is ready', { cause });
    }
  }

  async #download() {
    const release = this.#offered;
    if (!release) return;
    if (!this.#isInstalled(release)) {
      using _turn = await takeTurn(this.#options.installation);
      // Another user of this computer may have been faster.
      if (!this.#isInstalled(release)) await this.#install(release);
    }
    this.#ready = release;
    this.emit('downloaded', release);
  }

  /** For this user: a version that failed for him is fetched again, by hand or when it may work. */
  #isInstalled({ version }: Release) {
    return versionsInTurn(this.#options.installation).fit.some(folder => versionOf(folder) === version);
  }

  async #install(release: Release) {
    const { installation } = this.#options;
    const versions = join(installation, 'versions');
    const name =
      findBegun(installation, release.version) ?? `${release.version}-${randomBytes(4).toString('hex')}`;
    const folder = join(versions, name);
    await mkdir(folder, { recursive: true }); // first of all: not everyone may write here
    const needed = [name, ...neededVersions(installation, RUNNING)];
    const others = (await readdir(versions)).filter(other => !needed.includes(other));
    for (const other of others) if (!isInUse(join(versions, other))) await discard(join(versions, other));

    try {
      const archive = join(folder, ARCHIVE);
      await this.#fetchArchive(release, archive);
      await unpack(archive, release.version, folder);
      await access(join(folder, PROGRAM));
      await tryVersion(folder, release.version, this.#files.failures);
      await onceFree(() => rm(archive)); // with this it is installed
    } catch (error) {
      if ((error as UpdateError).code !== 'UPDATE_DOWNLOAD_FAILED') await discard(folder);
      throw error;
    }
  }

  /** Goes on where an earlier download broke off. */
  async #fetchArchive(release: Release, archive: string) {
    const kept = existsSync(archive) ? statSync(archive).size : 0;
    if (kept < release.size) await this.#fetchRest(release, archive, kept);
    if (kept && !(await isIntact(archive, release))) await this.#fetchRest(release, archive, 0); // a power cut leaves zeros
    if (await isIntact(archive, release)) return;
    throw new UpdateError('UPDATE_DAMAGED', 'The downloaded update is damaged or was tampered with');
  }

  async #fetchRest({ file, size }: Release, archive: string, kept: number) {
    try {
      const headers = kept ? { Range: `bytes=${kept}-` } : undefined;
      const response = await get(`${this.#options.feed}/${file}`, { headers });
      const start = response.status === 206 ? kept : 0; // not every server can go on
      let transferred = start;
      const report = this.#progressReport(size, start);
      const watch = async function* (chunks: AsyncIterable<Uint8Array>) {
        for await (const chunk of chunks) {
          transferred += chunk.length;
          report(transferred);
          yield chunk;
          if (transferred > size) break; // the hash will not hold, and the rest could be endless
        }
      };
      const target = createWriteStream(archive, { flags: start ? 'a' : 'w', highWaterMark: PIECE });
      await pipeline(response.body, watch, target);
      if (transferred < size) throw new Error(`${transferred} of ${size} bytes have come`);
    } catch (cause) {
      if ((cause as NodeJS.ErrnoException).syscall) throw cause; // the disk failed
      throw new UpdateError('UPDATE_DOWNLOAD_FAILED', 'The download broke off', { cause });
    }
  }

  /** Tells the progress once for every percent. */
  #progressReport(total: number, start: number) {
    const started = performance.now();
    let told = -1;
    return (transferred: number) => {
      const percent = Math.floor((100 * transferred) / total);
      if (percent === told) return;
      told = percent;
      const seconds = (performance.now() - started) / 1000;
      this.emit('progress', {
        percent,
        bytesPerSecond: Math.round((transferred - start) / seconds),
        transferred,
        total,
      });
    };
  }
}

async function get(url: string, options?: RequestInit) {
  const { ok, status, body } = await fetch(url, options);
  if (!ok || !body) throw new Error(`${url} answered ${status}`);
  return { status, body };
}

/** Set aside first: where another user of the computer still runs that version, Windows refuses, and it stays whole. */
async function discard(folder: string) {
  const aside = `${folder}.old`;
  try {
    await onceFree(() => rename(folder, aside));
    await rm(aside, { recursive: true, maxRetries: 10 });
  } catch {
    // The next update tries again.
  }
}

async function isIntact(archive: string, { sha512 }: Release) {
  const hash = createHash('sha512');
  await pipeline(createReadStream(archive, { highWaterMark: PIECE }), hash);
  return hash.digest('hex') === sha512;
}

async function unpack(archive: string, version: string, folder: string) {
  const { unpackTar } = await import('modern-tar/fs');
  // The archive holds a whole installation, of which the launcher and the resources stay as they are.
  const content = unpackTar(folder, {
    map: header => ({ ...header, name: header.name.split(`/versions/${version}/`)[1] ?? '' }),
  });
  await pipeline(
    createReadStream(archive, { highWaterMark: PIECE }),
    createZstdDecompress({ chunkSize: PIECE }),
    content,
  );
  for (const entry of await readdir(folder, { recursive: true, withFileTypes: true })) {
    if (!entry.isFile()) continue;
    // A power cut after the switch would otherwise leave empty files.
    await using file = await onceFree(() => open(join(entry.parentPath, entry.name), 'r+'));
    await file.sync();
  }
}
