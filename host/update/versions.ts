import { spawn } from 'node:child_process';
import { basename, join } from 'node:path';
import { readText, replaceFile } from '../files.ts';
import { insteadOf, LAUNCH_ENVIRONMENT, PROGRAM, REQUIREMENT_MISSING } from '../launch.ts';

/* The first line of the file `current` is the version to start, the second the one to start if that fails. */

export function readCurrent(installation: string) {
  const [current = '', previous = ''] = readText(join(installation, 'current')).split(/\r?\n/);
  return { current, previous };
}

export const makeCurrent = (installation: string, version: string, previous: string) =>
  replaceFile(join(installation, 'current'), `${version}\n${previous}`);

export const hasFailed = (installation: string, version: string) =>
  readText(join(installation, 'failed')) === version;

export const noteFailed = (installation: string, version: string) =>
  replaceFile(join(installation, 'failed'), version);

/** The version to start if the one in `folder` fails; empty if there is none. */
export function previousVersion(folder: string) {
  const { current, previous } = readCurrent(join(folder, '../..'));
  return current === basename(folder) ? previous : '';
}

/** Called when the version in `folder` ends. If it was at fault, the previous one is started, now and from then on. */
export function startPreviousIfFailed(folder: string, code: number) {
  const previous = previousVersion(folder);
  if (code === 0 || code === REQUIREMENT_MISSING || !previous) return;
  const installation = join(folder, '../..');
  const version = basename(folder);
  noteFailed(installation, version);
  replaceFile(join(installation, 'current'), previous);
  startVersion(installation, previous, [insteadOf(version)]);
}

/** The new process goes on when this one ends. */
export function startVersion(installation: string, version: string, args: string[] = []) {
  const folder = join(installation, 'versions', version);
  spawn(join(folder, basename(process.execPath)), [join(folder, PROGRAM), ...args], {
    detached: true, // otherwise Windows ends it with this process
    stdio: 'ignore',
    windowsHide: true,
    env: LAUNCH_ENVIRONMENT,
  }).unref();
}
