import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, it } from 'vitest';
import { useTestDesktop } from '../../../tests/support/desktop.ts';
import { decryptString, encryptString, secretFile } from './secure-store.ts';

let desktop: ReturnType<typeof useTestDesktop>;
let path: string;
beforeEach(() => {
  desktop = useTestDesktop();
  path = join(desktop.userData, 'session.bin');
});

it('keeps a secret, and rewrites it once its key was rotated', async () => {
  const file = secretFile('session.bin');
  await file.write('token');
  desktop.keys.current = 2;
  const old = readFileSync(path);
  expect(await decryptString(old)).toBe('token');
  expect(readFileSync(path)).toEqual(old); // not rewritten without a path

  expect(await file.read()).toBe('token');
  expect(readFileSync(path)).toEqual(await encryptString('token'));
  expect(readdirSync(desktop.userData)).toEqual(['session.bin']);
});

it('never replaces a newer value by an older one', async () => {
  const old = await encryptString('old');
  desktop.keys.current = 2;
  writeFileSync(path, 'newer');
  expect(await decryptString(old, path)).toBe('old');
  expect(readFileSync(path, 'utf8')).toBe('newer');
});

it('lets the last change win, however long the encryption of an earlier one takes', async () => {
  const file = secretFile('session.bin');
  const writing = file.write('token');
  file.remove();
  await writing;
  expect(await file.read()).toBeNull();
});

it('writes and reads nothing without encryption, and takes what it cannot read for nothing', async () => {
  const file = secretFile('session.bin');
  desktop.keys.available = false;
  await file.write('token');
  expect(readdirSync(desktop.userData)).toEqual([]);

  writeFileSync(path, await encryptString('token'));
  expect(await file.read()).toBeNull();
  desktop.keys.available = true;
  writeFileSync(path, 'damaged');
  expect(await file.read()).toBeNull();
});
