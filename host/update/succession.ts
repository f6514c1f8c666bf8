import { spawn } from 'node:child_process';
import { basename, join } from 'node:path';
import { readText, replaceFile } from '../files.ts';
import { COMPUTER_LACKS, insteadOf, LAUNCH_ENVIRONMENT, PROGRAM } from '../launch.ts';

/*
 * The file `current` has the version that the launcher starts in its first line, and in its second the one that takes
 * its place if it fails. A version's folder bears its number.
 */

export function readCurrent(installation: string) {
  const [current = '', before = ''] = readText(join(installation, 'current')).split(/\r?\n/);
  return { current, before };
}

export const makeCurrent = (installation: string, version: string, before: string) =>
  replaceFile(join(installation, 'current'), `${version}\n${before}`);

export const hasFailed = (installation: string, version: string) =>
  readText(join(installation, 'failed')) === version;

export const noteFailed = (installation: string, version: string) =>
  replaceFile(join(installation, 'failed'), version);

/** Which one opens if this version fails, if any. It is known by its folder. */
export function versionBefore(folder: string) {
  const { current, before } = readCurrent(join(folder, '../..'));
  return current === basename(folder) ? before : '';
}

/** To be called as a version ends. If it was at fault, the version before it opens, now and from now on. */
export function yieldIfFailed(folder: string, code: number) {
  const before = versionBefore(folder);
  if (code === 0 || code === COMPUTER_LACKS || !before) return;
  const installation = join(folder, '../..');
  const version = basename(folder);
  noteFailed(installation, version);
  replaceFile(join(installation, 'current'), before);
  startVersion(installation, before, [insteadOf(version)]);
}

/** As the launcher does it, in a process that outlives this one. */
export function startVersion(installation: string, version: string, args: string[] = []) {
  const folder = join(installation, 'versions', version);
  spawn(join(folder, basename(process.execPath)), [join(folder, PROGRAM), ...args], {
    detached: true, // Windows would end it with this process
    stdio: 'ignore',
    windowsHide: true,
    env: LAUNCH_ENVIRONMENT,
  }).unref();
}
