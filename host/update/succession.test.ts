/*
 * Runs real processes of an installation under Linux against a local feed and checks that some
 * version opens after releases, faults and power cuts. Each version is a script made by `program`,
 * with its fault written into it. A running version asks the server what to do by a request that
 * stays open, and the test steers it by ending that response: `update` makes it look for updates,
 * other text makes it end. Processes are recognised by their working directory, which tells the
 * desk when all have ended. A window is used in the order open, passMinute or update, close,
 * because the next open forgets all pending questions.
 */
import { execFileSync, spawn } from 'node:child_process';
import { createHash, generateKeyPairSync } from 'node:crypto';
import { once } from 'node:events';
import {
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readlinkSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { createServer, type ServerResponse } from 'node:http';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { zstdCompressSync } from 'node:zlib';
import { packTar } from 'modern-tar';
import { expect, onTestFailed, onTestFinished, test, vi } from 'vitest';
import { createRandom } from '../../local/sample/random.ts';
import { listen } from '../../local/stand-ins/listen.ts';
import { PATIENCE_MS } from '../../tests/support/patience.ts';
import { compareVersions, PLATFORM, RELEASE_LIST, type Release, signReleaseList } from './feed.ts';

/** What goes wrong in a version, from which of its starts on, and for whom. */
interface Fault {
  /**
   * `clings` stands outside KINDS, so the random test never picks it.
   */
  kind: (typeof KINDS)[number] | 'clings';
  /**
   * Starts are counted per version and user, by a file that grows by one dot at each start. With
   * 2, the first start finds one dot and opens; the second finds two and fails, as does every
   * later one.
   */
  from: number;
  users: string[];
}
/** Before its window: ended, without anything more to do, for ever busy, killed; and right after it. */
const KINDS = ['exits', 'leaves', 'hangs', 'crashes', 'dies'] as const;
const USERS = ['mona', 'karim'];

/**
 * One pair for all desks: the private key signs each list, and the public one is written into
 * every version's script.
 */
const key = generateKeyPairSync('ed25519');
const publicKey = key.publicKey.export({ type: 'spki', format: 'pem' });

/** A whole version but for its application, which asks the test what its user does. */
const program = (version: string, feed: string, fault: Fault | null = null) => `
import fs from 'node:fs';
import { get } from 'node:http';
import { syncBuiltinESMExports } from 'node:module';
import { dirname, join } from 'node:path';
import { isSuccessor, isTrial } from '${import.meta.dirname}/../launch.ts';
if (isTrial) process.exit();

const { TEST_USER: user, TEST_CUT: cut, TEST_START: start } = process.env;
const installation = join(import.meta.dirname, '../../..');
const fault = ${JSON.stringify(fault)};
const ask = async question => (await fetch('${feed}/ask/' + question + '?version=${version}')).text();

// The power fails at that change of the disk.
let changes = 0;
const { readdirSync, readFileSync, readlinkSync, appendFileSync } = fs;
function mayCut() {
  if (++changes !== Number(cut)) return;
  for (const id of [...readdirSync('/proc').filter(id => Number(id) && Number(id) !== process.pid), process.pid])
    try {
      if (readlinkSync('/proc/' + id + '/cwd') === process.cwd()) process.kill(id, 'SIGKILL');
    } catch {}
}
for (const [functions, names] of [[fs, ['writeFileSync', 'renameSync', 'rmSync']], [fs.promises, ['mkdir', 'open', 'rename', 'rm']]])
  for (const name of names) {
    const act = functions[name];
    functions[name] = (...args) => (mayCut(), act(...args));
  }
syncBuiltinESMExports();

const hung = Promise.withResolvers();
async function open(isLast) {
  const starts = join(installation, '${version}-' + user);
  appendFileSync(starts, '.');
  const fails = fault?.users.includes(user) && readFileSync(starts).length >= fault.from && fault.kind;
  if (fails === 'exits') process.exit(1);
  if (fails === 'leaves') return new Promise(() => {});
  if (fails === 'crashes') process.kill(process.pid, 'SIGKILL');
  if (fails === 'hangs') {
    hung.resolve();
    return new Promise(() => setInterval(ask, 500, 'hangs')); // until whoever watches it has lost patience
  }
  if (isSuccessor) await new Promise(resolve => process.send('opened', resolve));
  if (fails === 'dies') return void setImmediate(process.exit, 1);
  if (fails === 'clings') process.once('disconnect', () => process.exit());
  else if (isSuccessor) process.disconnect();
  void live(isLast);
}

async function live(isLast) {
  let answer = await ask(isLast ? 'opened/alone' : 'opened');
  while (answer === 'update') answer = await ask('updated/' + (await update()));
  process.exit();
}

async function update() {
  const { Updater } = await import('${import.meta.dirname}/index.ts');
  const updater = new Updater({
    installation,
    version: '${version}',
    feed: '${feed}',
    publicKey: ${JSON.stringify(publicKey)},
    findMissing: async () => [],
    quit() {},
  });
  const outcome = new Promise(resolve => {
    for (const event of ['downloaded', 'not-available']) updater.once(event, () => resolve(event));
    updater.once('error', error => resolve(error.code));
  });
  await updater.check();
  return outcome;
}

/** Keeps no process from ending. */
const waitFor = event =>
  new Promise(resolve => {
    const request = get('${feed}/ask/' + event, response => response.resume().on('end', resolve));
    request.on('socket', socket => socket.unref()).on('error', () => {});
  });
const patience = {
  untilWindow: () => Promise.race([hung.promise, waitFor('patience')]),
  async withWindow() {
    await waitFor('minute');
    const worked = () => appendFileSync(join(installation, 'worked-' + start), '');
    setImmediate(worked);
    process.once('exit', worked);
  },
};
const { openNewest } = await import('${import.meta.dirname}/succession.ts');
void (isSuccessor ? open() : openNewest(dirname(import.meta.dirname), open, patience));
`;

/** Becomes Node.js itself when it first runs: that is too large to be packed. */
const node = (copy: string) => `#!/bin/sh
ln "${copy}" "$0.$$" && mv "$0.$$" "$0" && exec "$0" "$@"`;

/** A computer with an installation of 1.0.0, which both its users have used for long, and the feed of its maker. */
async function startDesk() {
  const installation = mkdtempSync(join(tmpdir(), 'installation-'));
  // The versions' start scripts make hard links to this copy, which only works within one file
  // system. Hence it lies in the installation and not where the running Node.js is.
  const copy = join(installation, 'node');
  cpSync(process.execPath, copy);
  const archives = new Map<string, Buffer>();
  const releases: Release[] = [];
  // The requests that still wait for an answer, by question and in the order they came. A process
  // that asked goes no further along that path until its response ends.
  const asked = new Map<string, { version: string; outcome: string; answer: ServerResponse }[]>();
  let hasMinutePassed = false;
  let starts = 0;

  // Takes the requests off the list while ending them, so that none is answered twice.
  const answerAll = (question: string) => {
    for (const { answer } of asked.get(question)?.splice(0) ?? []) answer.end();
  };
  const server = createServer((request, response) => {
    const { pathname, searchParams } = new URL(request.url ?? '', 'http://feed');
    const [, question = '', outcome = ''] = /^\/ask\/(\w+)\/?(.*)/.exec(pathname) ?? [];
    // Any other path is a file of the feed: the release list or an archive, which is stored under
    // its version.
    if (!question) return void response.end(archives.get(pathname.slice(1)));
    // A version that hangs reports it every 500 ms. The first report ends the patience of whoever
    // watches it, and a watcher that begins to wait later is released by the next one, so no test
    // has to sit through a real time limit.
    if (question === 'hangs') answerAll('patience');
    // Neither of these is kept: a report of hanging needs no answer, and a minute that has passed
    // stays passed until the next open.
    if (question === 'hangs' || (question === 'minute' && hasMinutePassed)) return void response.end();
    const one = { version: searchParams.get('version') ?? '', outcome, answer: response };
    asked.set(question, [...(asked.get(question) ?? []), one]);
  });
  const feed = `http://127.0.0.1:${await listen(server)}`;

  // The launcher is started in the installation, and what it starts inherits that directory unless
  // told otherwise. Names in /proc that are no process number become NaN and drop out.
  const processes = () =>
    readdirSync('/proc').filter(id => {
      try {
        return Number(id) && readlinkSync(`/proc/${id}/cwd`) === installation;
      } catch {
        // A process can end between the listing and this look, and the directory of someone else's
        // process can't be read.
        return false;
      }
    });
  const waitUntil = <T>(look: () => T) => vi.waitUntil(look, { timeout: PATIENCE_MS, interval: 20 });
  /** Nothing when all ended before. */
  async function hear(question: string) {
    // Gives the number of waiting requests, or `true` once no process is left that could still
    // ask. Requests are looked at first, so a question that has arrived counts even if its process
    // has ended since.
    const heard = await waitUntil(() => asked.get(question)?.length || !processes().length);
    return heard === true ? undefined : asked.get(question)?.shift();
  }

  async function pack(version: string, fault: Fault | null = null) {
    const entry = (name: string, body: string) => ({
      header: { name, mode: 0o755, size: Buffer.byteLength(body) },
      body,
    });
    // The same layout as the folder of 1.0.0 below, under the `application` folder of the archive.
    const folder = `application/versions/${version}`;
    return packTar([
      entry(`${folder}/${basename(process.execPath)}`, node(copy)),
      entry(`${folder}/host/main.mjs`, program(version, feed, fault)),
    ]);
  }

  // 1.0.0 is laid out by hand, has no fault and is the only version in `current`, so there is
  // nothing before it to fall back on.
  const first = join(installation, 'versions/1.0.0');
  mkdirSync(join(first, 'host'), { recursive: true });
  writeFileSync(join(first, basename(process.execPath)), node(copy), { mode: 0o755 });
  writeFileSync(join(first, 'host/main.mjs'), program('1.0.0', feed));
  writeFileSync(join(installation, 'current'), '1.0.0');
  cpSync(join(import.meta.dirname, '../../package/linux/morvelo-pro'), join(installation, 'morvelo-pro'));

  // The order matters. Processes are found by their directory, so they must be gone before it is
  // removed, and open requests would keep the server from closing.
  onTestFinished(async () => {
    for (const id of processes()) process.kill(Number(id), 'SIGKILL');
    await waitUntil(() => !processes().length);
    server.closeAllConnections();
    server.close();
    rmSync(installation, { recursive: true });
  });

  // Nothing else of the test's own environment gets through. The two users differ in HOME, so what
  // a version keeps there is kept apart for each of them.
  const environment = (user: string) => ({
    PATH: process.env.PATH,
    HOME: join(installation, `home-${user}`),
    TEST_USER: user,
    NODE_COMPILE_CACHE: join(import.meta.dirname, '../../node_modules/.cache/node'),
  });
  // Runs in a process of its own for each user, because the notes have to be made under that
  // user's HOME.
  for (const user of USERS) {
    const use = `import { noteWorked } from '${import.meta.dirname}/versions.ts';
      for (let day = 0; day < 30; day++) noteWorked('${installation}', '1.0.0');`;
    execFileSync(process.execPath, ['--input-type=module', '-e', use], { env: environment(user) });
  }

  return {
    installation,
    async publish(version: string, fault: Fault | null = null) {
      const content = zstdCompressSync(await pack(version, fault));
      const sha512 = createHash('sha512').update(content).digest('hex');
      archives.set(version, content);
      releases.push({ version, date: '', platform: PLATFORM, file: version, size: content.length, sha512 });
      // The list names all releases so far and is signed anew each time, as the signature covers
      // the whole of it.
      archives.set(RELEASE_LIST, Buffer.from(signReleaseList({ date: '', releases }, key.privateKey)));
    },
    /** A user opens the application; answers the version that did open, or nothing if none did. */
    async open(user: string, { cut = 0 } = {}) {
      // Requests left over from an earlier start, such as those of killed processes, would
      // otherwise be taken for this one's.
      asked.clear();
      hasMinutePassed = false;
      const launcher = spawn(join(installation, 'morvelo-pro'), {
        cwd: installation,
        env: { ...environment(user), TEST_CUT: String(cut), TEST_START: String(++starts) },
        stdio: ['ignore', 'ignore', 'inherit'],
      });
      // Rejects if the launcher can't be started at all, which would otherwise look like a version
      // that failed to open.
      await once(launcher, 'spawn');
      const window = await hear('opened');
      if (!window) return;
      // The pending response is the only line to the version. Ending it gives one command, after
      // which the version's next question brings a new response.
      let { answer } = window;
      return {
        version: window.version,
        // Only for the window opened last, as the file it waits for bears the number of the latest
        // start: after the third open it is `worked-3`.
        async passMinute() {
          if (window.outcome === 'alone') return; // nobody watches it
          hasMinutePassed = true;
          answerAll('minute');
          // The version writes this file after its minute or as it exits, so going on earlier
          // could close it before the start counted as good.
          await waitUntil(() => existsSync(join(installation, `worked-${starts}`)) || !processes().length);
        },
        /** Answers how it ended; nothing when the power failed. */
        async update() {
          answer.end('update');
          // The version answers with a request to `updated/` and the outcome, for example
          // `updated/downloaded`. If the power fails during the update, no process is left and
          // nothing is heard.
          const end = await hear('updated');
          // That request waits for the next command, so update can be called again. Without it the
          // old response stays, which has ended already.
          answer = end?.answer ?? answer;
          return end?.outcome;
        },
        async close() {
          // After a power cut in update the response is already used up, and there is nobody left
          // to tell.
          if (!answer.writableEnded) answer.end('close');
          // Waits for helpers and watchers too, so that the next open finds no process of this
          // one.
          await waitUntil(() => !processes().length);
        },
      };
    },
  };
}

test('with two releases in a day, the second faulty, the first one opens', async () => {
  const desk = await startDesk();
  const window = await desk.open('mona');
  await desk.publish('1.1.0');
  expect(await window?.update()).toBe('downloaded');
  // `dies` ends right after it has reported itself open to its starter and before it asks the
  // server anything, so the desk never takes it for a window.
  await desk.publish('1.2.0', { kind: 'dies', from: 1, users: USERS });
  expect(await window?.update()).toBe('downloaded');
  await window?.close();
  const next = await desk.open('mona');
  // 1.1.0 was never started by a user before this, yet it must have been kept when 1.2.0 arrived.
  expect(next?.version).toBe('1.1.0');
  await next?.close();
});

test('a release made from earlier code, which ends with whoever started it, goes on after its first minute', async () => {
  const desk = await startDesk();
  await desk.publish('1.1.0', { kind: 'clings', from: 1, users: USERS });
  const first = await desk.open('mona');
  await first?.update();
  await first?.close();
  const window = await desk.open('mona');
  await window?.passMinute();
  // An answer proves that the window is still alive after whoever started it has let go; had it
  // ended too, this would be undefined. 1.1.0 is the newest release, so there is nothing to fetch.
  expect(await window?.update()).toBe('not-available');
  await window?.close();
});

test(
  'whatever fails, for whomever and whenever, the application opens and takes the next good release',
  async () => {
    // A failed run prints its seed first; setting TEST_SEED to it repeats the same choices.
    const seed = process.env.TEST_SEED ?? String(Math.random());
    const random = createRandom(seed);
    const desk = await startDesk();
    const story = [`TEST_SEED=${seed}`];
    onTestFailed(() => console.log(story.join('\n')));
    const faults = new Map<string, Fault | null>();
    // A fault counts against its users from the first start on, even if it only shows from the
    // fourth. That asks less of the desk, never too much. 1.0.0 has no entry and suits everybody.
    const suits = (version: string, user: string) => !faults.get(version)?.users.includes(user);
    /** What the desk has fetched; after a power cut nobody knows whether it had got so far. */
    const taken = [{ version: '1.0.0', isSure: true }];
    let published = '1.0.0';

    async function publish(isSound: boolean) {
      // Numbers follow the count of releases: the first is 1.1.0, the sixth 1.6.0, so each is
      // newer than all before it.
      published = `1.${faults.size + 1}.0`;
      // The fault strikes both users, or just one of them.
      const users = random.pick([USERS, ...USERS.map(user => [user])]);
      const fault = isSound ? null : { kind: random.pick(KINDS), from: random.pick([1, 2, 4]), users };
      faults.set(published, fault);
      story.push(`${published} is out: ${JSON.stringify(fault)}`);
      await desk.publish(published, fault);
    }

    /** The newest version must open, or the one before it where that one has a fault for this user. */
    async function open(user: string) {
      // A version that is killed can't hand over to another, so the user may have to open the
      // application a second time, but not a third.
      const window = (await desk.open(user)) ?? (await desk.open(user)); // one that was killed leaves no window
      story.push(`${user} opens ${window?.version}`);
      if (!window) throw new Error('Nothing opens');
      // The least that must open. If 1.1.0 is sound and 1.2.0 has a fault for mona only, she must
      // get at least 1.1.0 and karim 1.2.0. If neither of the last two is certain to work, any
      // version will do, as 1.0.0 is the lowest.
      const least = taken.slice(-2).findLast(({ version, isSure }) => isSure && suits(version, user));
      expect(compareVersions(window.version, least?.version ?? '1.0.0')).toBeGreaterThanOrEqual(0);
      return window;
    }

    async function update(window: Awaited<ReturnType<typeof open>>) {
      const outcome = await window.update();
      story.push(`and looks for updates: ${outcome}`);
      // A release is entered once. If its first update was cut off, it stays unsure even when a
      // later one succeeds, which again only lowers what is demanded.
      const isNew = taken.at(-1)?.version !== published;
      if (isNew && (!outcome || outcome === 'downloaded'))
        taken.push({ version: published, isSure: Boolean(outcome) });
    }

    for (let step = 0; step < 15; step++) {
      if (random.chance(0.5)) await publish(random.chance(0.4));
      const user = random.pick(USERS);
      // The version counts its changes of the disk from 1, so 0 never cuts. A number higher than
      // the changes it makes has no effect either.
      const cut = random.chance(0.3) ? random.int(1, 20) : 0;
      if (cut) story.push(`the power fails ${user} at change ${cut}`);
      // With a power cut it is allowed that nothing opens, so this goes past the checks of `open`
      // and on to the next step.
      const window = cut ? await desk.open(user, { cut }) : await open(user);
      if (!window) continue;
      if (random.chance(0.9)) await window.passMinute();
      await update(window);
      await window.close();
    }

    // Whatever the steps above have left behind, a sound release must now reach both users: each
    // updates, closes, and finds exactly this version at the next start.
    await publish(true);
    for (const user of USERS) {
      const window = await open(user);
      await update(window);
      await window.close();
      const next = await open(user);
      expect(next.version).toBe(published);
      await next.close();
    }
  },
  20 * PATIENCE_MS,
);
