import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';

/*
 * Of the users who share an installation, one may still run a version that the others have left. Every version brings
 * an empty file, on which its hosts hold a shared lock: that takes no right to write, and ends however they do.
 */

const markOf = (version: string) => join(version, 'in-use');

/** Kept, or the locks would go with them. */
const marks: DatabaseSync[] = [];

/** As long as this process runs. */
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
    using mark = new DatabaseSync(markOf(version));
    mark.exec('PRAGMA journal_mode = MEMORY; BEGIN EXCLUSIVE'); // a file would take space on a full disk
    return false;
  } catch {
    return true;
  }
}
