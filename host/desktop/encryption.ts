import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { setTimeout as wait } from 'node:timers/promises';
import type { Encryption } from './index.ts';

const CIPHER = 'aes-256-gcm';
const KEY_LIFETIME_MS = 365 * 24 * 60 * 60 * 1000;
/** A locked key store waits until the user has typed its password. */
const PATIENCE_MS = 5_000;
const BACKENDS: Record<string, string> = {
  linux: 'Secret Service',
  darwin: 'Keychain',
  win32: 'Credential Manager',
};

interface Key {
  id: string;
  secret: string;
  created: number;
}

/**
 * The random key is kept in the system's key store, for this user and this user-data folder. An encrypted value has the
 * key's id (4 bytes), the nonce (12), the tag (16) and the text.
 */
export function createEncryption(name: string, userData: string): Encryption {
  let loaded: Promise<Key[]> | undefined;
  let tooLate: Promise<never> | undefined;

  /** Newest first. The key store is asked only once: an answer after the timeout is used by later calls. */
  function keys() {
    loaded ??= loadKeys(name, userData);
    tooLate ??= endOfPatience();
    return Promise.race([loaded, tooLate]);
  }

  const isAvailable = () =>
    keys().then(
      () => true,
      () => false,
    );

  return {
    isAvailable,
    backend: async () => ((await isAvailable()) ? (BACKENDS[process.platform] ?? null) : null),

    async encrypt(text) {
      const [key] = (await keys()) as [Key];
      const nonce = randomBytes(12);
      const cipher = createCipheriv(CIPHER, Buffer.from(key.secret, 'base64'), nonce);
      const content = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
      return Buffer.concat([Buffer.from(key.id, 'hex'), nonce, cipher.getAuthTag(), content]);
    },

    async decrypt(bytes) {
      const value = Buffer.from(bytes);
      const id = value.toString('hex', 0, 4);
      const known = await keys();
      const key = known.find(key => key.id === id);
      if (!key) throw new Error('the key of this value is no longer in the key store');
      const decipher = createDecipheriv(CIPHER, Buffer.from(key.secret, 'base64'), value.subarray(4, 16), {
        authTagLength: 16,
      }).setAuthTag(value.subarray(16, 32));
      const text = decipher.update(value.subarray(32), undefined, 'utf8') + decipher.final('utf8');
      return { text, reencrypt: key !== known[0] };
    },
  };
}

/** The key is replaced every year. The previous one is kept for decrypting. */
async function loadKeys(name: string, userData: string): Promise<Key[]> {
  const { AsyncEntry } = await import('@napi-rs/keyring');
  // Otherwise the library may use the kernel's keyring on Linux, which is emptied at every restart.
  const entry = new AsyncEntry(name, userData, { linux: { store: 'secret-service' } });
  const kept: Key[] = JSON.parse((await entry.getPassword()) ?? '[]');
  if (kept[0] && Date.now() - kept[0].created < KEY_LIFETIME_MS) return kept;

  const fresh = {
    id: randomBytes(4).toString('hex'),
    secret: randomBytes(32).toString('base64'),
    created: Date.now(),
  };
  const keys = [fresh, ...kept.slice(0, 1)];
  await entry.setPassword(JSON.stringify(keys));
  return keys;
}

async function endOfPatience(): Promise<never> {
  await wait(PATIENCE_MS, undefined, { ref: false });
  throw new Error('the key store does not answer');
}
