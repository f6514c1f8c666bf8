import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { readText, removeFile, replaceFile } from '../files.ts';
import { ANOTHER_RUNS, LAUNCH_ENVIRONMENT, PROGRAM, SUCCESSION } from '../launch.ts';
import { setAside } from './trial.ts';
import {
  filesOf,
  hasFailedForSomebody,
  isNewer,
  noteFailed,
  noteWorked,
  versionOf,
  versionsInTurn,
} from './versions.ts';

/*
 * Every start opens the newest version on the disk, and in place of one that fails the version before it. So no release,
 * however faulty, and however long it has worked, keeps the application from opening, or from finding the next release.
 */

/** How long a version may take to open, and how long it must then go on before it counts as working. */
const PATIENCE = { untilWindow: () => awake(180), withWindow: () => awake(60) };
type Patience = Record<keyof typeof PATIENCE, () => Promise<unknown>>;

interface Failure {
  folder: string;
  cause: unknown;
}

/**
 * To be called by the version that the launcher has started. Mostly it is the newest, and opens in this very process by
 * `open`: watching it from another would cost the time in which Node.js starts. Only a version that has not worked yet,
 * or ended too soon the last time, is watched from here. Where it `isLast`, no other opens in its place.
 */
export async function openNewest(
  version: string,
  open: (isLast: boolean) => Promise<void>,
  patience: Patience = PATIENCE,
) {
  const installation = join(version, '../..');
  const { doubt } = filesOf(installation);
  const failures: Failure[] = [];
  const onOpened = () => dismiss(installation, failures);
  for (const folder of inTurn(installation)) {
    if (folder === basename(version) && !existsSync(doubt) && leaveDoubt(doubt)) {
      await openHere(version, () => open(false), patience);
      return onOpened();
    }
    const child = startVersion(join(installation, 'versions', folder), [SUCCESSION], 'ipc');
    try {
      if (await watch(child, patience, onOpened)) acknowledge(installation, folder);
      // A release made from earlier code, to take a bad one back, ends with whoever started it.
      if (child.connected) await once(child, 'disconnect');
      process.exit();
    } catch (cause) {
      console.error('[updater] a version failed:', folder, cause);
      failures.push({ folder, cause });
    }
  }
  await open(true);
}

function inTurn(installation: string) {
  try {
    const { fit, failed } = versionsInTurn(installation);
    const versions = [...fit, ...failed]; // what has failed may work by now, and is better than nothing
    return versions.length > 1 ? versions : [];
  } catch (error) {
    console.error('[updater] the other versions cannot be found:', error);
    return [];
  }
}

/** False where this user may write nothing: then no other start would know of it. */
function leaveDoubt(doubt: string) {
  return attempt(() => {
    writeFileSync(doubt, '');
    return true;
  });
}

/** When this version fails, it starts again: the doubt that it leaves then has it watched. */
async function openHere(version: string, open: () => Promise<void>, { untilWindow, withWindow }: Patience) {
  const installation = join(version, '../..');
  const { doubt } = filesOf(installation);
  const end = (code: number) => {
    if (code) startVersion(version).unref();
    else attempt(() => removeFile(doubt));
  };
  process.once('exit', end);
  process.exitCode = 1; // should it end by itself, without a window
  let isOpen = false;
  void untilWindow().then(() => isOpen || process.exit());
  await open();
  isOpen = true;
  process.exitCode = undefined;
  void withWindow().then(() => {
    process.off('exit', end);
    acknowledge(installation, basename(version));
  });
}

/** Whether it has worked; false if it was closed before that could be said. */
async function watch(child: ChildProcess, { untilWindow, withWindow }: Patience, onOpened: () => void) {
  const ended = once(child, 'close').then(([code]) => code); // after all that it has told
  const opened = once(child, 'message').then(([message]) => {
    if (process.connected) process.send?.(message); // whoever started this version waits for it
    return 'opened';
  });
  const first = await Promise.race([ended, opened, untilWindow()]);
  if (first === ANOTHER_RUNS) return false;
  if (first !== 'opened') {
    child.kill('SIGKILL');
    await ended;
    throw new Error(`It ended without a window (${first})`);
  }
  onOpened();
  const end = await Promise.race([ended, withWindow().then(() => 'working')]);
  if (end === 'working') return true;
  if (end !== 0) throw new Error(`It ended soon after its window had opened (${end})`);
  return false;
}

/** In short waits, of which a computer that sleeps shortens but one. */
async function awake(seconds: number) {
  for (; seconds > 0; seconds--) await wait(1000, undefined, { ref: false });
}

/** What has worked is the version that the launcher starts, unless another user has seen it fail. */
function acknowledge(installation: string, folder: string) {
  const { current, doubt } = filesOf(installation);
  attempt(() => {
    removeFile(doubt);
    noteWorked(installation, folder);
    if (isNewer(folder, readText(current)) && !hasFailedForSomebody(installation, folder))
      replaceFile(current, folder);
  });
}

/** To be called when another version has opened: what keeps all of them from it is no fault of theirs. */
function dismiss(installation: string, failures: Failure[]) {
  for (const { folder, cause } of failures.splice(0))
    attempt(() => {
      setAside(versionOf(folder), filesOf(installation).failures, cause); // first, or it could be fetched again
      noteFailed(installation, folder);
    });
}

/** What can't be written down is found out again by the next start. */
function attempt<T>(act: () => T) {
  try {
    return act();
  } catch (error) {
    console.warn('[updater] the next start will not know:', (error as Error).message);
  }
}

/** As the launcher does it, in a process that outlives this one. */
export function startVersion(version: string, args: string[] = [], channel: 'ipc' | 'ignore' = 'ignore') {
  return spawn(join(version, basename(process.execPath)), [join(version, PROGRAM), ...args], {
    detached: true, // Windows would end it with this process
    stdio: ['ignore', 'ignore', 'ignore', channel],
    windowsHide: true,
    env: LAUNCH_ENVIRONMENT,
  });
}
