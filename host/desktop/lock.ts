import { createHash } from 'node:crypto';
import { rmSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';

const SQLITE_BUSY = 5;

export async function acquireLock(userData: string, onSecondLaunch: () => void) {
  const lock = openLock(join(userData, 'instance.lock'));
  if (!lock) {
    await notifyHolder(userData);
    return null;
  }

  const address = noticeAddress(userData);
  if (process.platform !== 'win32') rmSync(address, { force: true }); // left behind by a crash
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

/** Null if the application already runs. The operating system releases the lock even if that process crashes. */
function openLock(file: string) {
  const lock = new DatabaseSync(file);
  try {
    lock.exec('PRAGMA journal_mode = MEMORY; BEGIN EXCLUSIVE'); // a journal file couldn't be written to a full disk
    return lock;
  } catch (error) {
    lock.close();
    if ((error as { errcode?: number }).errcode === SQLITE_BUSY) return null;
    throw error;
  }
}

/** Does nothing while the other copy is still starting. */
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
