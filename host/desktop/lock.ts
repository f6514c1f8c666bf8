import { createHash } from 'node:crypto';
import { rmSync, truncateSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';

const HELD = 5; // SQLite's own code

export async function acquireLock(userData: string, onSecondLaunch: () => void) {
  const lock = openLock(join(userData, 'instance.lock'));
  if (!lock) {
    await notifyHolder(userData);
    return null;
  }

  const address = noticeAddress(userData);
  if (process.platform !== 'win32') rmSync(address, { force: true }); // a crashed holder left it behind
  const notices = createServer(connection => {
    connection.on('error', () => {}).end();
    onSecondLaunch();
  });
  notices.on('error', error => console.warn('[desktop] no notice of further launches:', error.message));
  notices.listen(address).unref();

  return () => {
    notices.close();
    lock.close();
  };
}

/** Null while another copy has it. */
function openLock(file: string, isRepaired = false) {
  const lock = new DatabaseSync(file);
  try {
    if (lockFile(lock)) return lock;
    lock.close();
    return null;
  } catch (error) {
    lock.close();
    if (isRepaired) throw error;
    // Emptied and not removed: a copy that starts at the same moment may hold it by now.
    truncateSync(file);
    return openLock(file, true);
  }
}

/**
 * Locks an empty file until it is closed; false while another process has it. The operating system gives the lock back
 * however its holder ends, and of several that reach for it at once exactly one gets it.
 */
function lockFile(file: DatabaseSync) {
  try {
    file.exec('PRAGMA journal_mode = MEMORY; BEGIN EXCLUSIVE'); // a journal would take space on a full disk
    return true;
  } catch (error) {
    if ((error as { errcode?: number }).errcode === HELD) return false;
    throw error;
  }
}

/** While the holder is still starting there is nobody to tell. */
function notifyHolder(userData: string) {
  return new Promise<void>(resolve => {
    const connection = connect(noticeAddress(userData));
    connection.once('error', () => resolve()).once('close', () => resolve());
    connection.resume();
  });
}

function noticeAddress(userData: string) {
  if (process.platform !== 'win32') return join(userData, 'instance.sock');
  return `\\\\.\\pipe\\morvelo-${createHash('sha256').update(userData).digest('hex')}`;
}
