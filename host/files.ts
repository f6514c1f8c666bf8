import { randomUUID } from 'node:crypto';
import { readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { setTimeout as wait } from 'node:timers/promises';

/** A virus scanner looks at every new file, and Windows renames and removes nothing that someone looks at. */
const HELD = ['EBUSY', 'EPERM', 'EACCES'];
const WAITS_MS = [100, 200, 400, 800, 1600, 3200];

const isHeld = (error: unknown) => HELD.includes((error as NodeJS.ErrnoException).code ?? '');

/** Does what a held file refuses once it is let go, or fails after seconds. */
export async function onceFree<T>(act: () => Promise<T>): Promise<T> {
  for (const time of WAITS_MS) {
    try {
      return await act();
    } catch (error) {
      if (!isHeld(error)) throw error;
      await wait(time);
    }
  }
  return act();
}

/** The same for what cannot wait beside other work: a tenth of the time, in which the process stands still. */
function onceFreeSync(act: () => void) {
  for (const time of WAITS_MS) {
    try {
      return act();
    } catch (error) {
      if (!isHeld(error)) throw error;
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, time / 10);
    }
  }
  act();
}

/*
 * The application's own small files. They are read and written synchronously: it takes no noticeable time,
 * and nothing else in this process can come between reading and replacing one.
 */

/** Empty for a file that isn't there, and for one that a power cut has left full of zeros. */
export function readText(path: string) {
  try {
    return readFileSync(path, 'utf8').replaceAll('\0', '').trim();
  } catch {
    return '';
  }
}

export const removeFile = (path: string) => onceFreeSync(() => rmSync(path, { force: true }));

/** Leaves either the old file or the whole new one, also when the computer goes off meanwhile. */
export function replaceFile(path: string, content: string | Uint8Array, mode?: number) {
  const temporary = `${path}.${randomUUID()}.tmp`;
  try {
    writeFileSync(temporary, content, { flush: true, mode });
    onceFreeSync(() => renameSync(temporary, path));
  } catch (error) {
    removeFile(temporary);
    throw error;
  }
}
