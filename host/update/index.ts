import { execFile } from 'node:child_process';
import { createHash } from 'node:crypto';
import { EventEmitter } from 'node:events';
import { createReadStream, createWriteStream, existsSync, statSync } from 'node:fs';
import { access, open, readdir, rm } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { text } from 'node:stream/consumers';
import { pipeline } from 'node:stream/promises';
import { promisify } from 'node:util';
import { createZstdDecompress } from 'node:zlib';
import { readText, removeFile, replaceFile, retryWhileInUse } from '../files.ts';
import { LAUNCH_ENVIRONMENT, PROGRAM, TRIAL } from '../launch.ts';
import {
  type Columns,
  compareVersions,
  PLATFORM,
  RELEASE_LIST,
  type Release,
  readReleaseList,
  UpdateError,
} from './feed.ts';
import { hasFailed, makeCurrent, noteFailed, readCurrent, startVersion } from './versions.ts';

interface UpdaterOptions {
  /** The folder with the versions in `versions`, and the file `current` that names the one to start. */
  installation: string;
  /** The one that is running. */
  version: string;
  /** Address of the folder with the releases. */
  feed: string;
  /** Checks the signature of the list of releases; in PEM format. */
  publicKey: string;
  /** Returns the columns that the database lacks; rejects if it can't be reached. */
  findMissing(columns: Columns): Promise<string[]>;
  /** Ends the application as if the user had closed it. */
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
  /** The feed has sent a valid list of releases. */
  answered: [];
  available: [Release];
  'not-available': [];
  progress: [Progress];
  downloaded: [Release];
  error: [Error];
}

/** With the streams' usual small buffers, a busy computer takes three times as long. */
const PIECE = 1024 * 1024;

/** After so many starts in a row without a database, an update is installed unchecked: see `#findMissing`. */
const UNANSWERED_STARTS = 5;

/** Long, because virus scanners can delay a program's first start by half a minute. */
const TRIAL_MS = 180_000;

/**
 * Installs updates from a folder of signed releases. A new version is unpacked beside the running one, and tried before
 * the file `current` names it. No method rejects: failures are reported by the event `error`.
 */
export class Updater extends EventEmitter<UpdaterEvents> {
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
    // Only at the end, because the next version needs our lock and our port.
    process.once('exit', () => {
      if (this.#restart) startVersion(options.installation, readCurrent(options.installation).current);
    });
  }

  /** Doesn't wait for an automatic download. */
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

  /** Only one download runs at a time: a second call waits for it too. */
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

  /** Any error without a code of ours comes from the disk. */
  #fail(error: Error) {
    const reason =
      error instanceof UpdateError
        ? error
        : new UpdateError('UPDATE_NOT_SAVED', error.message, { cause: error });
    this.emit('error', reason);
  }

  async #findUpdate(): Promise<Release | null> {
    const { installation, version, feed, publicKey } = this.#options;
    const list = await get(`${feed}/${RELEASE_LIST}`, { signal: AbortSignal.timeout(30_000) })
      .then(({ body }) => text(body))
      .catch(cause => {
        throw new UpdateError('UPDATE_FEED_AWAY', 'The release feed cannot be reached', { cause });
      });
    const releases = readReleaseList(list, publicKey);
    this.emit('answered');
    const [newest] = releases
      .filter(release => release.platform === PLATFORM)
      .sort((a, b) => compareVersions(b.version, a.version));
    if (!newest || compareVersions(newest.version, version) <= 0) return null;

    // Otherwise somebody could send an old list, whose signature is valid, to install a version with known flaws.
    const seenFile = join(installation, 'newest-seen');
    const change = compareVersions(newest.version, readText(seenFile));
    if (change < 0)
      throw new UpdateError('UPDATE_LIST_REFUSED', 'The list of releases is older than one seen before');
    if (change > 0) replaceFile(seenFile, newest.version);
    if (!this.#isInstalled(newest)) await this.#assertWelcome(newest);
    return newest;
  }

  async #assertWelcome({ version, columns = {} }: Release) {
    // If the user asks for the update himself, it is tried again: the reason may be gone.
    if (this.autoDownload && hasFailed(this.#options.installation, version)) throw unfit();
    const missing = await this.#findMissing(columns);
    if (missing.length > 0)
      throw new UpdateError('UPDATE_TABLES_BEHIND', `The database lacks ${missing.join(', ')}`);
  }

  /**
   * Without a database, the update waits. After several such starts it is installed unchecked, because the installed
   * version itself may be unable to connect.
   */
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
    if (!this.#isInstalled(release)) await this.#install(release);
    this.#ready = release;
    this.emit('downloaded', release);
  }

  #isInstalled({ version }: Release) {
    return readCurrent(this.#options.installation).current === version;
  }

  async #install(release: Release) {
    const { installation, version: running } = this.#options;
    const { version } = release;
    const versions = join(installation, 'versions');
    const folder = join(versions, version);
    const archive = `${folder}.download`;
    const needed = [running, ...Object.values(readCurrent(installation)), basename(archive)];
    for (const other of await readdir(versions)) {
      if (needed.includes(other)) continue;
      await rm(join(versions, other), { recursive: true, maxRetries: 10 }).catch(() => {}); // the next update tries again
    }
    await this.#fetchArchive(release, archive);
    await unpack(archive, version, folder);
    await rm(archive, { maxRetries: 10 });
    await access(join(folder, PROGRAM));
    await tryVersion(folder).catch(cause => {
      noteFailed(installation, version);
      throw unfit(cause);
    });
    makeCurrent(installation, version, running);
  }

  /** Continues an interrupted download. */
  async #fetchArchive(release: Release, archive: string) {
    const kept = existsSync(archive) ? statSync(archive).size : 0;
    if (kept < release.size) await this.#fetchRest(release, archive, kept);
    // A power cut can have damaged the part that was kept.
    if (kept && !(await isIntact(archive, release))) await this.#fetchRest(release, archive, 0);
    if (await isIntact(archive, release)) return;
    await rm(archive, { maxRetries: 10 });
    throw new UpdateError('UPDATE_DAMAGED', 'The downloaded update is damaged or was tampered with');
  }

  async #fetchRest({ file, size }: Release, archive: string, kept: number) {
    try {
      const headers = kept ? { Range: `bytes=${kept}-` } : undefined;
      const response = await get(`${this.#options.feed}/${file}`, { headers });
      const start = response.status === 206 ? kept : 0; // 200: the server sends the whole file again
      let transferred = start;
      const report = this.#progressReport(size, start);
      const watch = async function* (chunks: AsyncIterable<Uint8Array>) {
        for await (const chunk of chunks) {
          transferred += chunk.length;
          report(transferred);
          yield chunk;
          if (transferred > size) break; // the file is wrong, and could be endless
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

  /** Reports each percent once. */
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

/** Fails if the version doesn't run on this computer, for example because it needs a newer system. */
function tryVersion(folder: string) {
  const node = join(folder, basename(process.execPath));
  return retryWhileInUse(() =>
    promisify(execFile)(node, [join(folder, PROGRAM), TRIAL], {
      env: LAUNCH_ENVIRONMENT,
      timeout: TRIAL_MS,
      killSignal: 'SIGKILL',
      windowsHide: true,
    }),
  );
}

const unfit = (cause?: unknown) =>
  new UpdateError('UPDATE_UNFIT', 'The new version does not run on this computer', { cause });

async function isIntact(archive: string, { sha512 }: Release) {
  const hash = createHash('sha512');
  await pipeline(createReadStream(archive, { highWaterMark: PIECE }), hash);
  return hash.digest('hex') === sha512;
}

async function unpack(archive: string, version: string, folder: string) {
  const { unpackTar } = await import('modern-tar/fs');
  // The archive contains a whole installation. Only the version's own folder is unpacked.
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
    // Written to the disk now, because a power cut could otherwise leave empty files.
    await using file = await retryWhileInUse(() => open(join(entry.parentPath, entry.name), 'r+'));
    await file.sync();
  }
}
