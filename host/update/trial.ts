import { execFile } from 'node:child_process';
import { release as systemVersion } from 'node:os';
import { basename, join } from 'node:path';
import { promisify } from 'node:util';
import { now } from '../../common/clock.ts';
import { onceFree, readText, replaceFile } from '../files.ts';
import { LAUNCH_ENVIRONMENT, PROGRAM, TRIAL } from '../launch.ts';
import { UpdateError } from './feed.ts';

/** A scanner can hold the first start of a program for half a minute, and a slow computer needs its time. */
const TRIAL_MS = 180_000;

/** Runs a version once by itself, so that one that needs a newer system doesn't cost anybody a start. */
export async function tryVersion(folder: string, version: string, failures: string) {
  const node = join(folder, basename(process.execPath));
  const options = {
    env: LAUNCH_ENVIRONMENT,
    timeout: TRIAL_MS,
    killSignal: 'SIGKILL',
    windowsHide: true,
  } as const;
  const run = () => onceFree(() => promisify(execFile)(node, [join(folder, PROGRAM), TRIAL], options));
  try {
    // The second time is for a computer that slept through the first, or whose scanner held or ended it.
    await run().catch(run);
  } catch (cause) {
    setAside(version, failures, cause);
    throw unfit(cause);
  }
}

/** Fails for a version that has failed here before. */
export function assertFit(version: string, failures: string) {
  if ([onThisSystem(version), onThisDay(version)].includes(readText(failures))) throw unfit();
}

/** What failed is written down, so that it is neither fetched nor started in vain again. */
export function setAside(version: string, failures: string, cause: unknown) {
  replaceFile(failures, hasRun(cause) ? onThisSystem(version) : onThisDay(version));
}

/** Else its program was held or taken away, which says nothing about the version. */
const hasRun = (cause: unknown) => !(cause as NodeJS.ErrnoException).syscall?.startsWith('spawn');

/** After an update of the system it can end otherwise. */
const onThisSystem = (version: string) => `${version} ${systemVersion()}`;
const onThisDay = (version: string) => `${version} ${now().toISOString().slice(0, 10)}`;

const unfit = (cause?: unknown) =>
  new UpdateError('UPDATE_UNFIT', 'The new version does not run on this computer', { cause });
