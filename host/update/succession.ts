import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { basename, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { readText, removeFile, replaceFile } from '../files.ts';
import { ANOTHER_RUNS, LAUNCH_ENVIRONMENT, PROGRAM, SUCCESSION } from '../launch.ts';
import { compareVersions } from './feed.ts';
import { setAside } from './trial.ts';

/*
 * A new version counts once it has worked. Until then the file `current` names the version before it, which runs the
 * new one as its child and opens itself if that one fails: so no release, however faulty, keeps the application from
 * opening, or from finding the next release.
 */

/** In seconds, of the time in which the computer is awake. */
const PATIENCE = { untilWindow: 180, withWindow: 60 };

export interface Failure {
  folder: string;
  cause: unknown;
}

/** `waiting` names the folder of the version that runs at the next start, `failures` a version that failed here. */
export const filesOf = (installation: string) => ({
  current: join(installation, 'current'),
  waiting: join(installation, 'waiting'),
  failures: join(installation, 'failed-trial'),
});

/** The folder of the version that is to follow. Whoever installs anew can leave one that is older by now. */
export function findSuccessor(installation: string) {
  const { current, waiting } = filesOf(installation);
  const folder = readText(waiting);
  return isNewer(folder, readText(current)) ? folder : null;
}

/** Ends when the successor works in this version's place, or its user has closed it; or tells how it failed. */
export async function runSuccessor(installation: string, folder: string, patience = PATIENCE) {
  try {
    const successor = start(join(installation, 'versions', folder));
    if (await watch(successor, patience)) {
      makeCurrent(installation, folder);
      // A release made from earlier code, to take a bad one back, ends with whoever started it.
      if (successor.connected) await once(successor, 'disconnect');
    }
    return null;
  } catch (cause) {
    console.error('[updater] the new version failed:', cause);
    return { folder, cause };
  }
}

/** To be called when this version has opened: what keeps both from it is no fault of the new one. */
export function dismissSuccessor(installation: string, { folder, cause }: Failure) {
  const { waiting, failures } = filesOf(installation);
  try {
    if (readText(waiting) === folder) removeFile(waiting); // first, as it needs no space on a full disk
    setAside(versionOf(folder), failures, cause);
  } catch (error) {
    console.warn('[updater] it may be tried again:', (error as Error).message);
  }
}

function start(version: string) {
  return spawn(join(version, basename(process.execPath)), [join(version, PROGRAM), SUCCESSION], {
    detached: true, // Windows would end it with this process
    stdio: ['ignore', 'ignore', 'ignore', 'ipc'],
    windowsHide: true,
    env: LAUNCH_ENVIRONMENT,
  });
}

/** Whether it has worked; false if it was closed before that could be said. */
async function watch(child: ChildProcess, { untilWindow, withWindow }: typeof PATIENCE) {
  const ended = once(child, 'close').then(([code]) => code); // after all that it has told
  const opened = once(child, 'message').then(([message]) => {
    if (process.connected) process.send?.(message); // whoever started this version waits for it
    return 'opened';
  });
  const first = await Promise.race([ended, opened, awake(untilWindow)]);
  if (first === ANOTHER_RUNS) return false;
  if (first !== 'opened') {
    child.kill('SIGKILL');
    await ended;
    throw new Error(`It ended without a window (${first})`);
  }
  const end = await Promise.race([ended, awake(withWindow)]);
  if (end === undefined) return true;
  if (end !== 0) throw new Error(`It ended soon after its window had opened (${end})`);
  return false;
}

/** In short waits, of which a computer that sleeps shortens but one. */
async function awake(seconds: number) {
  for (; seconds > 0; seconds--) await wait(1000);
}

function makeCurrent(installation: string, folder: string) {
  const { current, waiting } = filesOf(installation);
  try {
    // Another user of this computer may be further by now, or have seen it fail: then neither it nor a newer one waits.
    const hasFailed = isNewer(folder, readText(waiting));
    if (!hasFailed && isNewer(folder, readText(current))) replaceFile(current, folder);
  } catch (error) {
    console.warn('[updater] the next start tries it again:', (error as Error).message);
  }
}

/** Folders of versions begin with their number. */
const versionOf = (folder: string) => folder.split('-')[0] ?? '';
const isNewer = (a: string, b: string) => compareVersions(versionOf(a), versionOf(b)) > 0;
