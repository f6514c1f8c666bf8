import { randomUUID } from 'node:crypto';
import { readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { desktop } from './desktop.ts';

/*
 * The application's own small files. They are read and written synchronously: it takes no noticeable time,
 * and nothing else in this process can come between reading and replacing one.
 */

export const userFile = (name: string) => join(desktop.userData, name);

export function readText(path: string) {
  try {
    return readFileSync(path, 'utf8').trim();
  } catch {
    return '';
  }
}

/** Leaves either the old file or the whole new one, also when the computer goes off meanwhile. */
export function replaceFile(path: string, content: string | Uint8Array) {
  const temporary = `${path}.${randomUUID()}.tmp`;
  try {
    writeFileSync(temporary, content);
    renameSync(temporary, path);
  } catch (error) {
    rmSync(temporary, { force: true });
    throw error;
  }
}
