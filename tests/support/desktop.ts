/*
 * Installs a fake desktop with a temporary data folder and a reversible encoding in place of
 * encryption. It must be called while a test runs, because the folder's removal is tied to the end
 * of that test.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import type { Desktop } from '../../host/desktop/index.ts';
import { setDesktop } from '../../host/lib/installation/desktop.ts';

/** Replaces `desktop` for tests of a single module. Through `keys`, the key can be replaced or made unavailable. */
export function useTestDesktop() {
  const userData = mkdtempSync(join(tmpdir(), 'morvelo-desktop-'));
  onTestFinished(() => rmSync(userData, { recursive: true }));
  // The functions below read this object on each call, so a test's change takes effect at once.
  const keys = { current: 1, available: true };
  const encryption = {
    isAvailable: async () => keys.available,
    backend: async () => 'test',
    encrypt: async (text: string) => Buffer.from(`${keys.current}:${Buffer.from(text).toString('base64')}`),
    async decrypt(bytes: Uint8Array) {
      // With key 1, `abc` is stored as `1:YWJj`. Once `keys.current` is 2, it still decodes, but
      // with `reencrypt` true.
      const [key, text] = Buffer.from(bytes).toString().split(':');
      if (!text) throw new Error('no value of this key store');
      return { text: Buffer.from(text, 'base64').toString(), reencrypt: Number(key) !== keys.current };
    },
  };
  setDesktop({ userData, encryption } as unknown as Desktop);
  return { userData, keys };
}
