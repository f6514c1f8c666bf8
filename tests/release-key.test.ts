/*
 * Checks with a temporary home folder that reading the signing key throws until the key has been
 * made, and that making it a second time returns the same file with its content unchanged.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { makeReleaseKey, readReleaseKey } from '../package/key.ts';

test('the signing key is made by its command only, and never replaced', () => {
  const home = mkdtempSync(join(tmpdir(), 'morvelo-key-'));
  onTestFinished(() => rmSync(home, { recursive: true }));
  // A key that the developer already has must not be found here, or the first expectation, that
  // reading throws, would fail.
  for (const name of ['XDG_CONFIG_HOME', 'APPDATA', 'HOME']) vi.stubEnv(name, home);
  vi.stubEnv('RELEASE_KEY_FILE', undefined);
  expect(readReleaseKey).toThrow('npm run release-key');

  const file = makeReleaseKey();
  const made = readFileSync(file, 'utf8');
  expect(makeReleaseKey()).toBe(file);
  expect(readFileSync(file, 'utf8')).toBe(made);
  expect(readReleaseKey().export({ type: 'pkcs8', format: 'pem' })).toBe(made);
});
