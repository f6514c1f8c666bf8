import { execFile } from 'node:child_process';
import { release as systemVersion } from 'node:os';
import { basename, join } from 'node:path';
import { promisify } from 'node:util';
import { onceFree, readText, replaceFile } from '../files.ts';
import { LAUNCH_ENVIRONMENT, TRIAL } from '../launch.ts';
import { type Release, UpdateError } from './feed.ts';

/** A scanner can hold the first start of a program for half a minute, and a slow computer needs its time. */
const TRIAL_MS = 180_000;

/**
 * Runs a version once by itself. One that needs a newer system would end the application here for good: the updater
 * that could bring the next one would be its own. What failed is written down, so that it isn't fetched in vain again.
 */
export async function tryVersion(folder: string, program: string, release: Release, failures: string) {
  const node = join(folder, basename(process.execPath));
  const options = {
    env: LAUNCH_ENVIRONMENT,
    timeout: TRIAL_MS,
    killSignal: 'SIGKILL',
    windowsHide: true,
  } as const;
  const run = () => promisify(execFile)(node, [join(folder, program), TRIAL], options);
  try {
    // The second time is for a computer that slept through the first, or whose scanner ended it.
    await onceFree(run).catch(run);
  } catch (cause) {
    replaceFile(failures, trialOf(release));
    throw unfit(cause);
  }
}

/** Fails for a release that has failed here before. */
export function assertUntried(release: Release, failures: string) {
  if (readText(failures) === trialOf(release)) throw unfit();
}

/** After an update of the system, too, a trial can end otherwise. */
const trialOf = ({ sha512 }: Release) => `${sha512} ${systemVersion()}`;

const unfit = (cause?: unknown) =>
  new UpdateError('UPDATE_UNFIT', 'The new version does not run on this computer', { cause });
