import { readFileSync } from 'node:fs';
import { removeFile, replaceFile } from '../../files.ts';
import { desktop, userFile } from './desktop.ts';

export const isEncryptionAvailable = () => desktop.encryption.isAvailable();

export const encryptString = (text: string) => desktop.encryption.encrypt(text);

/** Given the path of the file that holds the bytes, rewrites it when the system's key was rotated. */
export async function decryptString(bytes: Uint8Array, path?: string) {
  const { text, reencrypt } = await desktop.encryption.decrypt(bytes);
  if (reencrypt && path) await reencryptFile(path, bytes, text);
  return text;
}

async function reencryptFile(path: string, old: Uint8Array, text: string) {
  try {
    const bytes = await encryptString(text);
    // A newer value that was written meanwhile stays.
    if (readFileSync(path).equals(old)) replaceFile(path, bytes);
  } catch (error) {
    console.warn('[secure-store] re-encrypt failed for', path, (error as Error).message);
  }
}

/**
 * A file in the user-data folder that holds one secret, encrypted for this user of the computer. Without that
 * encryption nothing is written, and the secret lasts as long as the application runs.
 */
export function secretFile(name: string) {
  let changes = 0;

  return {
    /** The secret, or null when there is none that can be read. */
    async read() {
      try {
        const path = userFile(name);
        const bytes = readFileSync(path);
        return (await isEncryptionAvailable()) ? (await decryptString(bytes, path)).trim() || null : null;
      } catch {
        return null;
      }
    },

    /** Never fails: whoever has the secret can work with it, kept or not. */
    async write(secret: string) {
      const change = ++changes;
      try {
        if (!(await isEncryptionAvailable())) {
          return console.warn(`[secure-store] this system offers no encryption: ${name} will not persist`);
        }
        const bytes = await encryptString(secret);
        // Encrypting takes time, in which the secret can have been replaced or removed.
        if (change === changes) replaceFile(userFile(name), bytes);
      } catch (error) {
        console.warn(`[secure-store] ${name} could not be written:`, (error as Error).message);
      }
    },

    remove() {
      changes++;
      try {
        removeFile(userFile(name));
      } catch (error) {
        console.warn(`[secure-store] ${name} could not be removed:`, (error as Error).message);
      }
    },
  };
}
