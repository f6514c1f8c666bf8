import { accessSync, chmodSync, constants, existsSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { setTimeout as wait } from 'node:timers/promises';
import { lockFile } from '../file-lock.ts';

/*
 * What the users who share an installation must know of each other. Locks on empty files tell it.
 */

/** Kept, or their locks would go with them. */
const marks: DatabaseSync[] = [];

/** Every version brings this file. To share a lock on it takes no right to write. */
const markOf = (version: string) => join(version, 'in-use');

/** As long as this process runs: other users may have left the version that it is. */
export function markInUse(version: string) {
  try {
    const mark = new DatabaseSync(markOf(version), { readOnly: true, timeout: 1000 });
    marks.push(mark);
    mark.exec('BEGIN; SELECT * FROM sqlite_schema');
  } catch (error) {
    console.warn('[updater] the running version is not marked as in use:', (error as Error).message);
  }
}

/** What can't be found out counts as in use; the earliest versions have no such file, and leave no mark. */
export function isInUse(version: string) {
  if (!existsSync(markOf(version))) return false;
  try {
    accessSync(markOf(version), constants.W_OK); // else the lock would be a shared one
    using mark = new DatabaseSync(markOf(version));
    return !lockFile(mark);
  } catch {
    return true;
  }
}

/** Until what this answers is disposed of, no other updater changes the installation. */
export async function takeTurn(installation: string) {
  const file = join(installation, 'update.lock');
  const turn = new DatabaseSync(file);
  try {
    chmodSync(file, 0o666);
  } catch {
    // Another user has made it, and let everyone take it.
  }
  while (!lockFile(turn)) await wait(500);
  return turn;
}
