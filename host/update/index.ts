import { spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import { EventEmitter } from 'node:events';
import { createReadStream, createWriteStream, renameSync, writeFileSync } from 'node:fs';
import { access, open, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { text } from 'node:stream/consumers';
import { pipeline } from 'node:stream/promises';
import { createGunzip } from 'node:zlib';
import { compareVersions, PLATFORM, RELEASE_LIST, type Release, readReleaseList } from './feed.ts';

interface UpdaterOptions {
  /**
   * The installation's folder. It holds the installed versions side by side in `versions`, and the file
   * `current` with the name of the one that the launcher starts.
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
  available: [Release];
  'not-available': [];
  progress: [Progress];
  downloaded: [Release];
  error: [Error];
}

/** In the streams' own small pieces, each of which waits its turn, a busy computer takes three times as long. */
const PIECE = 1024 * 1024;

// As it was at the start: what the application adds while it runs, secrets among them, is not for the next version.
const environment = { ...process.env };

/**
 * Keeps an installation current from a folder of signed releases. Everything new lies beside the running version
 * until one rename switches over, so whatever breaks off before leaves the installation as it was.
 * What fails is told by the event `error`; no method rejects.
 */
export class Updater extends EventEmitter<UpdaterEvents> {
  /** Download what a check finds. */
  autoDownload = true;
  /** Switch to a downloaded version when the application quits. */
  installOnQuit = true;

  readonly #options: UpdaterOptions;
  #offered: Release | null = null;
  #ready: Release | null = null;
  #downloading: Promise<void> | null = null;
  #restart = false;

  constructor(options: UpdaterOptions) {
    super();
    this.#options = options;
    process.once('exit', () => this.#install());
  }

  /** Settles when the feed has answered; an automatic download then goes on by itself. */
  async check() {
    this.emit('checking');
    try {
      this.#offered = await this.#findUpdate();
    } catch (error) {
      return void this.emit('error', error as Error);
    }
    if (!this.#offered) return void this.emit('not-available');
    this.emit('available', this.#offered);
    if (this.autoDownload) void this.download();
  }

  /** Downloads the offered version; a second call joins the download under way. */
  download(): Promise<void> {
    this.#downloading ??= this.#download()
      .catch(error => void this.emit('error', error))
      .finally(() => {
        this.#downloading = null;
      });
    return this.#downloading;
  }

  /** Ends the application, switches to the downloaded version and starts it. */
  quitAndInstall() {
    if (!this.#ready) return;
    this.#restart = true;
    this.#options.quit();
  }

  async #findUpdate(): Promise<Release | null> {
    const { installation, version, feed, publicKey } = this.#options;
    const list = await text(await get(`${feed}/${RELEASE_LIST}`, AbortSignal.timeout(30_000)));
    const { date, releases } = readReleaseList(list, publicKey);

    // Without this, an old list with its good signature could offer a version whose faults are known.
    const seenFile = join(installation, 'feed-date');
    const seen = await readFile(seenFile, 'utf8').catch(() => '');
    if (date < seen) throw new Error('The list of releases is older than one seen before');
    if (date > seen) await writeFile(seenFile, date);

    const [newest] = releases
      .filter(release => release.platform === PLATFORM)
      .sort((a, b) => compareVersions(b.version, a.version));
    return newest && compareVersions(newest.version, version) > 0 ? newest : null;
  }

  async #download() {
    const release = this.#offered;
    if (!release) return;
    if (release.version !== this.#ready?.version) await this.#fetchVersion(release);
    this.#ready = release;
    this.emit('downloaded', release);
  }

  async #fetchVersion(release: Release) {
    const { installation, version, program } = this.#options;
    const versions = join(installation, 'versions');
    const folder = join(versions, release.version);
    const archive = `${folder}.tar.gz`;
    const inUse = [version, this.#ready?.version];
    for (const name of await readdir(versions))
      if (!inUse.includes(name)) await rm(join(versions, name), { recursive: true });

    try {
      await this.#fetchArchive(release, archive);
      await unpack(archive, release.version, folder);
      await access(join(folder, program));
    } catch (error) {
      await rm(folder, { recursive: true, force: true });
      throw error;
    } finally {
      await rm(archive, { force: true });
    }
  }

  async #fetchArchive({ file, size, sha512 }: Release, archive: string) {
    const content = await get(`${this.#options.feed}/${file}`);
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
    await pipeline(content, examine, createWriteStream(archive, { highWaterMark: PIECE })).catch(cause => {
      throw cause instanceof TypeError ? new Error('The download broke off', { cause }) : cause; // else the disk failed
    });
    if (hash.digest('hex') !== sha512)
      throw new Error('The downloaded update is damaged or was tampered with');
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

  /** Runs as the process ends, when nothing uses the running version any more. */
  #install() {
    const { installation, version, program } = this.#options;
    let next = version;
    if (this.#ready && (this.#restart || this.installOnQuit)) {
      const current = join(installation, 'current');
      try {
        writeFileSync(`${current}.new`, this.#ready.version, { flush: true });
        renameSync(`${current}.new`, current);
        next = this.#ready.version;
      } catch (error) {
        console.error('[updater]', error);
      }
    }
    if (!this.#restart) return;
    const folder = join(installation, 'versions', next);
    spawn(join(folder, basename(process.execPath)), [join(folder, program)], {
      detached: true,
      stdio: 'ignore',
      windowsHide: true,
      env: environment,
    }).unref();
  }
}

async function get(url: string, signal?: AbortSignal) {
  const response = await fetch(url, { signal }).catch(cause => {
    throw new Error('The release feed cannot be reached', { cause });
  });
  if (!response.ok || !response.body) throw new Error(`The release feed answered ${response.status}`);
  return response.body;
}

async function unpack(archive: string, version: string, folder: string) {
  const { unpackTar } = await import('modern-tar/fs');
  // The archive holds a whole installation, of which the launcher and the resources stay as they are.
  const content = unpackTar(folder, {
    map: header => ({ ...header, name: header.name.split(`/versions/${version}/`)[1] ?? '' }),
  });
  await pipeline(
    createReadStream(archive, { highWaterMark: PIECE }),
    createGunzip({ chunkSize: PIECE }),
    content,
  );
  for (const entry of await readdir(folder, { recursive: true, withFileTypes: true })) {
    if (!entry.isFile()) continue;
    // A power cut after the switch would otherwise leave empty files.
    await using file = await open(join(entry.parentPath, entry.name), 'r+');
    await file.sync();
  }
}
