/*
 * Runs the built application through whole updates, from a local feed to the restart as another
 * version. The setup builds 1.9.0 as the installation and publishes two releases, a good 1.10.0
 * and a 1.9.5 that can't run. Each test chooses what the feed offers through shared variables,
 * then watches the host's API and the file `current`. The tests have to run in order: they share
 * one installation, and the second uses the page address and the session that the first has left.
 * Processes are found through `/proc`, so this needs Linux.
 */
import { spawn } from 'node:child_process';
import { generateKeyPairSync } from 'node:crypto';
import { once } from 'node:events';
import { cp, mkdir, mkdtemp, readdir, readFile, readlink, rm, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { PASSWORD } from '../../local/sample/index.ts';
import { listen } from '../../local/stand-ins/listen.ts';
import { buildApplication, publishRelease } from '../../package/index.ts';
import { type Ground, startGround } from '../../tests/support/ground.ts';
import { connectTo, ownSystem } from '../../tests/support/host.ts';
import type { UpdateState } from '../lib/installation/updater.ts';

const KEY = 'window';
/** For steps that copy or unpack a whole application, while other tests keep the machine busy. */
const PATIENCE = 90_000;
const { privateKey: key } = generateKeyPairSync('ed25519');
let ground: Ground;
let folder: string;
let application: string;
let feedUrl: string;
/** Stays the same, since the installation keeps its port. */
let pageUrl: string;
let tampered = false;
/** The folder whose releases the feed offers. */
let published = 'unfit';

/**
 * Reads `published` and `tampered` at every request, so a test can change the offer while the host
 * runs. It ignores `Range` and answers 200 with the whole file, which makes the updater write the
 * archive from its beginning.
 */
const feed = createServer(async (request, response) => {
  const content = await readFile(join(folder, published, 'releases', request.url ?? ''));
  // Overwrites bytes 100 to 199 without changing the length, so the size still fits and only the
  // SHA-512 comparison can notice. The signed list stays as it was.
  if (tampered && request.url?.endsWith('.zst')) content.fill(0, 100, 200);
  response.end(content);
});

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'morvelo-updates-'));
  // As plain text, 1.10.0 would sort before 1.9.0; the updater has to compare the parts as numbers
  // to find it newer.
  const next = { version: '1.10.0', output: join(folder, 'next'), key, compression: 1 };
  [ground, application] = await Promise.all([
    startGround({ ownLogins: true }),
    buildApplication({ version: '1.9.0', output: folder, key }),
    buildApplication(next).then(built => publishRelease(built, next)),
    publishUnfitRelease(),
  ]);
  feedUrl = `http://127.0.0.1:${await listen(feed)}`;
  // Comes last, because the settings contain addresses that are known only once the ground and the
  // feed are listening.
  await writeSettings({ SUPPORT_EMAIL: 'old@example.com' });
}, 2 * PATIENCE);

/**
 * Replaces the whole file. The host reads it only while starting, so a running one keeps the old
 * values.
 */
async function writeSettings(more: Record<string, string>) {
  const settings = {
    CONTROL_SERVICE_URL: ground.control.url,
    R2_PUBLIC_URL: ground.storage.url,
    UPDATE_FEED_URL: feedUrl,
    ...more,
  };
  const lines = Object.entries(settings).map(([name, value]) => `${name}=${value}\n`);
  await writeFile(join(application, 'resources/.env'), `\uFEFF${lines.join('')}`); // some editors add this mark
}

afterAll(async () => {
  await endApplication();
  feed.close();
  await ground.stop();
  await rm(folder, { recursive: true });
});

/** A release whose Node.js fails as if it needed a newer system. */
async function publishUnfitRelease() {
  // Lies between the other two: newer than 1.9.0, so that it is offered, and older than 1.10.0, so
  // that the updater doesn't refuse the good release afterwards as an older list.
  const unfit = { version: '1.9.5', output: join(folder, 'unfit'), key, compression: 1 };
  const version = join(unfit.output, 'morvelo-pro/versions', unfit.version);
  await mkdir(join(version, 'host'), { recursive: true });
  await writeFile(join(version, 'host/main.mjs'), '');
  // The trial runs the version's own `node`. This one exits with 1, so the trial rejects and the
  // version is noted as failed.
  await writeFile(join(version, 'node'), '#!/bin/sh\necho "GLIBC_2.99 not found" >&2; exit 1', {
    mode: 0o755,
  });
  await publishRelease(join(unfit.output, 'morvelo-pro'), unfit);
}

test(
  'a packaged application stays when a release cannot run or was tampered with, and restarts as the next good one',
  async () => {
    const origin = await startApplication();
    pageUrl = `${origin}/?key=${KEY}`;
    const { api, connection } = connectTo(pageUrl);
    const events: UpdateState[] = [];
    connection.on('updates.onStatus', state => events.push(state));
    await api.auth.signIn({ email: 'owner@alpha.test', password: PASSWORD });
    await api.updates.check({}); // the automatic check may have run before the database could be reached
    const page = await ground.openWindow({ origin, pageUrl });
    // Polls, because a check doesn't wait for the download and trial that follow it. Each call
    // expects a different code, so an error left from the step before can't satisfy it.
    const refused = (errorCode: string) =>
      vi.waitFor(
        async () => expect(await api.updates.getStatus()).toMatchObject({ status: 'error', errorCode }),
        PATIENCE,
      );
    await refused('UPDATE_UNFIT');
    // `current` is rewritten only after a successful trial.
    expect(await readFile(join(application, 'current'), 'utf8')).toBe('1.9.0');

    published = 'next';
    tampered = true;
    await api.updates.check({});
    await refused('UPDATE_DAMAGED');

    tampered = false;
    await api.updates.check({});
    // Written while 1.9.0 still runs, so the new address can appear on the page only after a
    // restart.
    await writeSettings({ SUPPORT_EMAIL: 'new@example.com' });
    // The click waits for the button, and so for the download, the unpacking and the trial.
    await page.getByRole('button', { name: 'أعد التشغيل الآن' }).click({ timeout: PATIENCE });
    expect(events.filter(({ status }) => status === 'downloading').length).toBeGreaterThan(5);

    // Connects anew at each attempt, because the first connection belonged to the host that has
    // ended. Nobody signs in again: the session has to survive the update.
    await vi.waitFor(async () => {
      const { api } = connectTo(pageUrl);
      expect(await api.updates.appVersion()).toEqual({ version: '1.10.0' });
      expect(await api.auth.getSession()).toMatchObject({ user: { email: 'owner@alpha.test' } });
      expect(await (await fetch(origin)).text()).toContain('new@example.com');
    }, PATIENCE);
  },
  3 * PATIENCE,
);

test(
  'when a new version fails to start, the one before it opens with all that it had',
  async () => {
    await endApplication();
    // The updater has already seen 1.10.0, so it refuses this list, whose newest version is 1.9.5.
    published = 'unfit'; // so that no newer version is installed meanwhile
    await installOnly('1.9.0');
    const faulty = join(application, 'versions/1.9.5');
    await cp(join(folder, 'next/morvelo-pro/versions/1.10.0'), faulty, { recursive: true });
    // Passes over the separate file of start messages. If nothing matches, the empty name leads to
    // the folder itself, and the write below fails instead of leaving a working version.
    const start = (await readdir(join(faulty, 'host'))).find(file => /^start-(?!messages)/.test(file)) ?? '';
    await writeFile(join(faulty, 'host', start), `throw new Error('faulty')`);
    // The first line names the version to start, the second the one to return to. After the
    // failure, only the second may remain.
    await writeFile(join(application, 'current'), '1.9.5\n1.9.0');
    spawnApplication();
    await vi.waitFor(async () => {
      expect(await readFile(join(application, 'current'), 'utf8')).toBe('1.9.0');
      const { api } = connectTo(pageUrl);
      expect(await api.updates.appVersion()).toEqual({ version: '1.9.0' });
      expect(await api.auth.getSession()).toMatchObject({ user: { email: 'owner@alpha.test' } });
    }, PATIENCE);
  },
  3 * PATIENCE,
);

test(
  'a host that is killed right after the download starts next time as the new version',
  async () => {
    await endApplication();
    published = 'next';
    // Removes the 1.10.0 that the first test installed, so that it has to be downloaded again.
    await installOnly('1.9.0');
    const old = connectTo(`${await startApplication()}/?key=${KEY}`).api;
    expect(await old.updates.appVersion()).toEqual({ version: '1.9.0' });
    const downloaded = { status: 'downloaded' };
    await vi.waitFor(async () => expect(await old.updates.getStatus()).toMatchObject(downloaded), PATIENCE);
    // SIGKILL leaves no time for exit listeners, so the restart can't come from there. The new
    // version starts next time because `current` was changed before the download was reported.
    await endApplication('SIGKILL');

    const next = connectTo(`${await startApplication()}/?key=${KEY}`).api;
    expect(await next.updates.appVersion()).toEqual({ version: '1.10.0' });
  },
  3 * PATIENCE,
);

async function installOnly(version: string) {
  await writeFile(join(application, 'current'), version);
  const versions = join(application, 'versions');
  for (const other of await readdir(versions))
    if (other !== version) await rm(join(versions, other), { recursive: true });
}

/** Starts the application like a user whose computer has no Node.js. */
function spawnApplication() {
  // The `ipc` channel carries the message with the page's address, for which `startApplication`
  // waits.
  return spawn(join(application, 'morvelo-pro'), {
    env: {
      PATH: '/usr/bin:/bin',
      HOME: folder,
      MORVELO_WINDOW_KEY: KEY,
      ...ownSystem(folder),
    },
    stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
  });
}

async function startApplication() {
  const [{ url }] = await once(spawnApplication(), 'message');
  return new URL(url).origin;
}

/** Finds the processes by their program, since a restarted application is no child of this process. */
async function endApplication(signal?: NodeJS.Signals) {
  for (const id of await readdir('/proc')) {
    const program = () => readlink(`/proc/${id}/exe`).catch(() => '');
    // Entries that aren't processes, or can't be read, give an empty path and are skipped.
    if (!(await program()).startsWith(folder)) continue;
    process.kill(Number(id), signal);
    // Waits until the process is gone, so that the next step can delete its files or start another
    // host.
    await vi.waitUntil(async () => !(await program()), PATIENCE);
  }
}
