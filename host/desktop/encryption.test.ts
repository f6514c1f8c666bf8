import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { ensureProgram } from '../../local/machine/debian.ts';
import { createEncryption } from './encryption.ts';

const onLinux = process.platform === 'linux';
const hasKeyStore = onLinux && ensureProgram('gnome-keyring-daemon', 'gnome-keyring');

test.runIf(onLinux)('without a key store nothing is encrypted', async () => {
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', 'unix:path=/nowhere');
  const encryption = createEncryption('Test', '/nowhere');
  expect(await encryption.isAvailable()).toBe(false);
  expect(await encryption.backend()).toBe(null);
  await expect(encryption.encrypt('secret')).rejects.toThrow();
});

/** Runs in a session of its own, so that it doesn't use the user's key store. */
const PROGRAM = `
  import { createEncryption } from './host/desktop/encryption.ts';
  const start = () => createEncryption('Test', '/test');
  const bytes = await start().encrypt('سر');
  const sameYear = await start().decrypt(bytes);

  const now = Date.now();
  Date.now = () => now + 400 * 24 * 60 * 60 * 1000;
  const nextYear = await start().decrypt(bytes);
  const renewed = await start().decrypt(await start().encrypt('سر'));

  const elsewhere = await createEncryption('Test', '/other').decrypt(bytes).catch(() => 'refused');
  bytes[bytes.length - 1] ^= 1;
  const damaged = await start().decrypt(bytes).catch(() => 'refused');
  console.log(JSON.stringify({ sameYear, nextYear, renewed, elsewhere, damaged }));`;

test.runIf(hasKeyStore)('the key store keeps the key, and a key that is a year old gives way', () => {
  const home = mkdtempSync(join(tmpdir(), 'morvelo-keys-'));
  onTestFinished(() => rmSync(home, { recursive: true }));
  const unlocked = 'printf password | gnome-keyring-daemon --unlock --components=secrets >&2; exec "$0" "$@"';
  const output = execFileSync(
    'dbus-run-session',
    ['--', 'sh', '-c', unlocked, process.execPath, '--input-type=module', '--eval', PROGRAM],
    {
      env: { ...process.env, HOME: home, XDG_DATA_HOME: home, XDG_RUNTIME_DIR: home },
      encoding: 'utf8',
      stdio: 'pipe',
    },
  );
  expect(JSON.parse(output)).toEqual({
    sameYear: { text: 'سر', reencrypt: false },
    nextYear: { text: 'سر', reencrypt: true },
    renewed: { text: 'سر', reencrypt: false },
    elsewhere: 'refused',
    damaged: 'refused',
  });
});
