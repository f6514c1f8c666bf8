import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { decryptToken, encryptToken, tryDecryptToken } from './integration-tokens.ts';

// The AES-256-GCM test vector of sixteen zero bytes under a zero key and a zero IV.
const IV = '0'.repeat(24);
const TAG = 'd0d1c8a799996bf0265b98b5d48ab919';
const CIPHERTEXT = 'cea7403d4d606b6e074ec5d3baf39d18';
const STORED = `v1.${IV}.${TAG}.${CIPHERTEXT}`;

const setKey = (key: string) => vi.stubEnv('INTEGRATION_TOKEN_KEY', key);
beforeEach(() => void setKey('0'.repeat(64)));
afterEach(() => void vi.unstubAllEnvs());

test('secrets have the form that the control service reads, and never the same twice', () => {
  expect(decryptToken(STORED)).toBe('\0'.repeat(16));
  setKey('aB'.repeat(32));
  const stored = encryptToken('سر');
  expect(stored).toMatch(/^v1\.[0-9a-f]{24}\.[0-9a-f]{32}\.[0-9a-f]{8}$/);
  expect(encryptToken('سر')).not.toBe(stored);
  expect(decryptToken(stored)).toBe('سر');
  expect([encryptToken(''), decryptToken(null)]).toEqual([null, null]);
});

test.each([
  [`${STORED}.00`, 'malformed wire format'],
  [STORED.replace('v1', 'v2'), 'unknown version "v2"'],
  [`v1.${IV.slice(2)}.${TAG}.${CIPHERTEXT}`, 'bad IV length'],
  [`v1.${IV}.${TAG.slice(0, 30)}.${CIPHERTEXT}`, 'bad auth tag length'],
  [`${STORED}00`, 'unable to authenticate'],
])('a damaged value is refused: %s', (stored, message) => {
  expect(() => decryptToken(stored)).toThrow(message);
  expect(tryDecryptToken(stored)).toBeNull();
});

test.each([
  ['', 'is not set'],
  ['0'.repeat(65), '64-character hex string'],
  ['g'.repeat(64), '64-character hex string'],
])('nothing is encrypted under the key "%s"', (key, message) => {
  setKey(key);
  expect(() => encryptToken('secret')).toThrow(message);
});
