import { spawn } from 'node:child_process';
import { createHash, randomBytes } from 'node:crypto';
import { EventEmitter } from 'node:events';
import { createReadStream, createWriteStream, readFileSync } from 'node:fs';
import { access, mkdir, open, readdir, rename, rm } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { text } from 'node:stream/consumers';
import { pipeline } from 'node:stream/promises';
import { createZstdDecompress } from 'node:zlib';
import { onceFree, readText, removeFile, replaceFile } from '../files.ts';
import { LAUNCH_ENVIRONMENT } from '../launch.ts';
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
import { filesOf } from './succession.ts';
import { assertFit, tryVersion } from './trial.ts';

interface UpdaterOptions {
  /**
   * The installation's folder. It holds the installed versions side by side in `versions`, and the files
   * `current` with the name of the folder that the launcher starts, and `waiting` with that of its successor.
   */
  installation: string;
  /** The running version. */
  version: string;
  /** The program of a version, seen from its folder. */
  program: string;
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
    process.once('exit', () => this.#restart && this.#startCurrent());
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

  async #findUpdate(): Promise<Release | null> {
    const { installation, version, feed, publicKey } = this.#options;
    const list = await get(`${feed}/${RELEASE_LIST}`, AbortSignal.timeout(30_000))
      .then(text)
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

  /** The folders of the version that starts, and of the one that waits to follow it. */
  #installed() {
    return [this.#files.current, this.#files.waiting].map(readText);
  }

  #isInstalled({ version }: Release) {
    return this.#installed().some(folder => folder.startsWith(`${version}-`));
  }

  async #install(release: Release) {
    const { installation, program } = this.#options;
    const { waiting, failures } = this.#files;
    const versions = join(installation, 'versions');
    const needed = [RUNNING, ...this.#installed()];
    const others = (await readdir(versions)).filter(name => !needed.includes(name));
    const folder = join(versions, `${release.version}-${randomBytes(4).toString('hex')}`);
    await mkdir(folder); // first of all: not everyone may write here
    for (const name of others) if (!isInUse(join(versions, name))) await discard(join(versions, name));

    try {
      const archive = join(folder, 'archive');
      await this.#fetchArchive(release, archive);
      await unpack(archive, release.version, folder);
      await onceFree(() => rm(archive));
      await access(join(folder, program));
      await tryVersion(folder, program, release.version, failures);
      await onceFree(async () => replaceFile(waiting, basename(folder)));
    } catch (error) {
      await discard(folder);
      throw error;
    }
  }

  async #fetchArchive({ file, size, sha512 }: Release, archive: string) {
    const hash = createHash('sha512');
    const report = this.#progressReport(size);
    const examine = async function* (chunks: AsyncIterable<Uint8Array>) {
      let transferred = 0;
      for await (const chunk of chunks) {
        transferred += chunk.length;
        if (transferred > size) break; // the hash will not hold, and the rest could be endless
        hash.update(chunk);
        report(transferred);
        yield chunk;
      }
    };
    await get(`${this.#options.feed}/${file}`)
      .then(content => pipeline(content, examine, createWriteStream(archive, { highWaterMark: PIECE })))
      .catch(cause => {
        if (cause.syscall) throw cause; // the disk failed
        throw new UpdateError('UPDATE_DOWNLOAD_FAILED', 'The download broke off', { cause });
      });
    if (hash.digest('hex') !== sha512)
      throw new UpdateError('UPDATE_DAMAGED', 'The downloaded update is damaged or was tampered with');
  }

  /** Tells the progress once for every percent. */
  #progressReport(total: number) {
    const started = performance.now();
    let told = -1;
    return (transferred: number) => {
      const percent = Math.floor((100 * transferred) / total);
      if (percent === told) return;
      told = percent;
      const seconds = (performance.now() - started) / 1000;
      this.emit('progress', {
        percent,
        bytesPerSecond: Math.round(transferred / seconds),
        transferred,
        total,
      });
    };
  }

  #startCurrent() {
    const { installation, program } = this.#options;
    const current = readFileSync(join(installation, 'current'), 'utf8');
    const folder = join(installation, 'versions', current);
    spawn(join(folder, basename(process.execPath)), [join(folder, program)], {
      detached: true,
      stdio: 'ignore',
      windowsHide: true,
      env: LAUNCH_ENVIRONMENT,
    }).unref();
  }
}

async function get(url: string, signal?: AbortSignal) {
  const response = await fetch(url, { signal });
  if (!response.ok || !response.body) throw new Error(`${url} answered ${response.status}`);
  return response.body;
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
