import { mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { readText, replaceFile, retryWhileInUse } from './files.ts';

test.each([
  { code: 'EBUSY', tries: 3 },
  { code: 'ENOSPC', tries: 1 },
])('a file that fails with $code is tried $tries times', async ({ code, tries }) => {
  const act = vi.fn(async () => {
    if (act.mock.calls.length < 3) throw Object.assign(new Error(code), { code });
  });
  await retryWhileInUse(act).catch(error => expect(error.code).toBe(code));
  expect(act).toHaveBeenCalledTimes(tries);
});

test('a file that a power cut left full of zeros counts as empty', () => {
  const folder = mkdtempSync(join(tmpdir(), 'morvelo-files-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const file = join(folder, 'device-id');
  replaceFile(file, '\0'.repeat(36));
  expect(readText(file)).toBe('');
  replaceFile(file, 'id');
  expect(readText(file)).toBe('id');
  expect(readdirSync(folder)).toEqual(['device-id']);
});
