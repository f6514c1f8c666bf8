import { expect, test, vi } from 'vitest';
import { onceFree } from './files.ts';

test.each([
  { code: 'EBUSY', tries: 3 },
  { code: 'ENOSPC', tries: 1 },
])('a file that fails with $code is tried $tries times', async ({ code, tries }) => {
  const act = vi.fn(async () => {
    if (act.mock.calls.length < 3) throw Object.assign(new Error(code), { code });
  });
  await onceFree(act).catch(error => expect(error.code).toBe(code));
  expect(act).toHaveBeenCalledTimes(tries);
});
