import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { setTimeout as wait } from 'node:timers/promises';

/** Kept between runs, and not committed. */
export const DATA = join(import.meta.dirname, '../../.data');

const SQLITE_BUSY = 5;

/** If several processes call this at once, each waits for the one before. The lock is released even if one crashes. */
export async function oneAtATime<T>(prepare: () => Promise<T>) {
  mkdirSync(DATA, { recursive: true, mode: 0o700 });
  const lock = new DatabaseSync(join(DATA, 'prepare.lock'));
  while (!tryLock(lock)) await wait(50);
  try {
    return await prepare();
  } finally {
    lock.close();
  }
}

function tryLock(lock: DatabaseSync) {
  try {
    lock.exec('BEGIN EXCLUSIVE');
    return true;
  } catch (error) {
    if ((error as { errcode?: number }).errcode === SQLITE_BUSY) return false;
    throw error;
  }
}
