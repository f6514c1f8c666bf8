import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { setTimeout as wait } from 'node:timers/promises';

/** What stays on this machine between runs. */
export const DATA = join(import.meta.dirname, '../../.data');

const SQLITE_BUSY = 5;

/** Of several programs that prepare this machine at once, the others wait. The lock falls with its holder. */
export async function inTurn<T>(prepare: () => Promise<T>) {
  mkdirSync(DATA, { recursive: true, mode: 0o700 });
  const lock = new DatabaseSync(join(DATA, 'prepare.lock'));
  while (!take(lock)) await wait(50);
  try {
    return await prepare();
  } finally {
    lock.close();
  }
}

function take(lock: DatabaseSync) {
  try {
    lock.exec('BEGIN EXCLUSIVE');
    return true;
  } catch (error) {
    if ((error as { errcode?: number }).errcode === SQLITE_BUSY) return false;
    throw error;
  }
}
