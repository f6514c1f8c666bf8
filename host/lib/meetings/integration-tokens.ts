import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';

/* A stored secret is `v1.<iv>.<tag>.<ciphertext>` in hexadecimal. The control service reads and writes it too. */

const VERSION = 'v1';
const CIPHER = 'aes-256-gcm';
const IV_BYTES = 12;
const TAG_BYTES = 16;

export const isKey = (text?: string | null): text is string => /^[0-9a-f]{64}$/i.test(text ?? '');

function readKey() {
  const key = process.env.INTEGRATION_TOKEN_KEY;
  if (!key) throw new Error('INTEGRATION_TOKEN_KEY is not set');
  if (!isKey(key)) {
    throw new Error('INTEGRATION_TOKEN_KEY must be a 64-character hex string (32 bytes / AES-256).');
  }
  return Buffer.from(key, 'hex');
}

export function encryptToken(plaintext?: string | null) {
  if (!plaintext) return null;
  const iv = randomBytes(IV_BYTES);
  const cipher = createCipheriv(CIPHER, readKey(), iv);
  const ciphertext = Buffer.concat([cipher.update(plaintext, 'utf8'), cipher.final()]);
  return [VERSION, ...[iv, cipher.getAuthTag(), ciphertext].map(bytes => bytes.toString('hex'))].join('.');
}

export function decryptToken(wire?: string | null) {
  if (!wire) return null;
  const [version, ...fields] = wire.split('.');
  if (fields.length !== 3) throw new Error('decryptToken: malformed wire format');
  if (version !== VERSION) throw new Error(`decryptToken: unknown version "${version}"`);
  const key = readKey();
  const [iv, tag, ciphertext] = fields.map(field => Buffer.from(field, 'hex')) as [Buffer, Buffer, Buffer];
  if (iv.length !== IV_BYTES) throw new Error('decryptToken: bad IV length');
  if (tag.length !== TAG_BYTES) throw new Error('decryptToken: bad auth tag length');
  const decipher = createDecipheriv(CIPHER, key, iv).setAuthTag(tag);
  return Buffer.concat([decipher.update(ciphertext), decipher.final()]).toString('utf8');
}

export function tryDecryptToken(wire?: string | null) {
  try {
    return decryptToken(wire);
  } catch (error) {
    console.error('[integration-tokens] decrypt failed:', (error as Error).message);
    return null;
  }
}
