import { dirname } from 'node:path';
import { now } from '../../../common/clock.ts';
import { getDb } from '../../../db/client.ts';
import { findMissingColumns } from '../../../db/columns.ts';
import { addressSetting } from '../../settings.ts';
import { type Progress, Updater } from '../../update/index.ts';
import { desktop } from './desktop.ts';

const FIRST_CHECK_MS = 5000;
const CHECK_INTERVAL_MS = 6 * 60 * 60 * 1000;

export interface UpdateState {
  status: 'idle' | 'checking' | 'available' | 'not-available' | 'downloading' | 'downloaded' | 'error';
  /** The running version. */
  current: string;
  /** The version that the last successful check offered. */
  available: { version: string; releaseDate: string } | null;
  progress: Progress | null;
  error: string | null;
  /** The code of `error`, for which the screens have their own text. */
  errorCode: string | null;
  checkedAt: string | null;
}

let state: Omit<UpdateState, 'current'> = {
  status: 'idle',
  available: null,
  progress: null,
  error: null,
  errorCode: null,
  checkedAt: null,
};
let push: (state: UpdateState) => void = () => {};
let updater: Updater | undefined;

export const getUpdateState = (): UpdateState => ({ ...state, current: desktop.version });

export function bindUpdateBroadcastTarget(receiver: typeof push) {
  push = receiver;
}

export async function checkForUpdates({ forceDownload = false } = {}) {
  if (!desktop.packaged) {
    change({
      status: 'not-available',
      checkedAt: now().toISOString(),
      error: 'Updates are disabled in development builds.',
    });
    return getUpdateState();
  }
  const updater = prepareUpdater();
  updater.autoDownload = forceDownload;
  await updater.check();
  return getUpdateState();
}

export async function downloadUpdate() {
  if (desktop.packaged) await prepareUpdater().download();
  return getUpdateState();
}

export function installUpdateAndRestart() {
  if (state.status === 'downloaded') prepareUpdater().quitAndInstall();
}

export function startBackgroundChecks() {
  if (!desktop.packaged) return;
  const check = () => checkForUpdates({ forceDownload: true });
  setTimeout(check, FIRST_CHECK_MS);
  setInterval(check, CHECK_INTERVAL_MS);
}

function change(patch: Partial<typeof state>) {
  state = { ...state, ...patch };
  push(getUpdateState());
}

function prepareUpdater() {
  updater ??= connect(
    new Updater({
      installation: dirname(desktop.resources),
      version: desktop.version,
      feed: addressSetting('UPDATE_FEED_URL'),
      publicKey: process.env.UPDATE_PUBLIC_KEY ?? '', // packaging replaces this by the key
      findMissing: async columns => findMissingColumns(getDb(), columns),
      quit: () => process.emit('SIGTERM'),
    }),
  );
  return updater;
}

function connect(updater: Updater) {
  return updater
    .on('checking', () => change({ status: 'checking', error: null, errorCode: null }))
    .on('answered', () => change({ checkedAt: now().toISOString() }))
    .on('available', ({ version, date }) =>
      change({ status: 'available', available: { version, releaseDate: date } }),
    )
    .on('not-available', () => change({ status: 'not-available', available: null }))
    .on('progress', progress => change({ status: 'downloading', progress }))
    .on('downloaded', ({ version, date }) =>
      change({ status: 'downloaded', available: { version, releaseDate: date }, progress: null }),
    )
    .on('error', (error: NodeJS.ErrnoException) => {
      console.error('[updater]', error);
      change({ status: 'error', error: error.message, errorCode: error.code ?? null, progress: null });
    });
}
