import { readFileSync } from 'node:fs';
import { removeFile, replaceFile } from '../../files.ts';
import { desktop, userFile } from './desktop.ts';

export const isEncryptionAvailable = () => desktop.encryption.isAvailable();

export const encryptString = (text: string) => desktop.encryption.encrypt(text);

/** If the system's key has changed, the file at `path` is encrypted anew. */
export async function decryptString(bytes: Uint8Array, path?: string) {
  const { text, reencrypt } = await desktop.encryption.decrypt(bytes);
  if (reencrypt && path) await reencryptFile(path, bytes, text);
  return text;
}

async function reencryptFile(path: string, old: Uint8Array, text: string) {
  try {
    const bytes = await encryptString(text);
    // Another value may have been written meanwhile.
    if (readFileSync(path).equals(old)) replaceFile(path, bytes);
  } catch (error) {
    console.warn('[secure-store] re-encrypt failed for', path, (error as Error).message);
  }
}

/** Encrypted for this user of the computer. If the system offers no encryption, the secret isn't stored. */
export function secretFile(name: string) {
  let changes = 0;

  return {
    /** Null if there is no secret, or it can't be decrypted. */
    async read() {
      try {
        const path = userFile(name);
        const bytes = readFileSync(path);
        return (await isEncryptionAvailable()) ? (await decryptString(bytes, path)).trim() || null : null;
      } catch {
        return null;
      }
    },

    /** Never fails: until the application quits, the secret can be used without the file. */
    async write(secret: string) {
      const change = ++changes;
      try {
        if (!(await isEncryptionAvailable())) {
          return console.warn(`[secure-store] this system offers no encryption: ${name} will not persist`);
        }
        const bytes = await encryptString(secret);
        // The secret can have been replaced or removed during the encryption.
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
