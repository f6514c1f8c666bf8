import type { DatabaseSync } from 'node:sqlite';

const HELD = 5; // SQLite's own code

/**
 * Locks an empty file until it is closed; false while another process has it. The operating system gives the lock back
 * however its holder ends, and of several that reach for it at once exactly one gets it.
 */
export function lockFile(file: DatabaseSync) {
  try {
    file.exec('PRAGMA journal_mode = MEMORY; BEGIN EXCLUSIVE'); // a journal would take space on a full disk
    return true;
  } catch (error) {
    if ((error as { errcode?: number }).errcode === HELD) return false;
    throw error;
  }
}
