import { randomUUID } from 'node:crypto';
import { appendFileSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { setTimeout as wait } from 'node:timers/promises';

/** Windows reports these for a file that another program has open, as virus scanners do with every new file. */
const IN_USE = ['EBUSY', 'EPERM', 'EACCES'];
const WAITS_MS = [100, 200, 400, 800, 1600, 3200];

const isInUse = (error: unknown) => IN_USE.includes((error as NodeJS.ErrnoException).code ?? '');

/** Tries again for six seconds while another program has the file open. */
export async function retryWhileInUse<T>(act: () => Promise<T>): Promise<T> {
  for (const time of WAITS_MS) {
    try {
      return await act();
    } catch (error) {
      if (!isInUse(error)) throw error;
      await wait(time);
    }
  }
  return act();
}

/** Tries for a tenth of that time, because it blocks the process. */
function retryWhileInUseSync<T>(act: () => T): T {
  for (const time of WAITS_MS) {
    try {
      return act();
    } catch (error) {
      if (!isInUse(error)) throw error;
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, time / 10);
    }
  }
  return act();
}

/* Small files are read and written synchronously, so that no other code runs between reading and replacing one. */

/** Empty for a missing file, and for one that a power cut has filled with zeros. */
export function readText(path: string) {
  try {
    return retryWhileInUseSync(() => readFileSync(path, 'utf8'))
      .replaceAll('\0', '')
      .trim();
  } catch {
    return '';
  }
}

export const removeFile = (path: string) => retryWhileInUseSync(() => rmSync(path, { force: true }));

export const addLine = (path: string, line: string) =>
  retryWhileInUseSync(() => appendFileSync(path, `\n${line}`, { flush: true }));

/** Leaves either the old or the complete new file, even after a power cut. */
export function replaceFile(path: string, content: string | Uint8Array, mode?: number) {
  const temporary = `${path}.${randomUUID()}.tmp`;
  try {
    writeFileSync(temporary, content, { flush: true, mode });
    retryWhileInUseSync(() => renameSync(temporary, path));
  } catch (error) {
    removeFile(temporary);
    throw error;
  }
}
