import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';

const PROGRAM = `
  import { acquireLock } from './host/desktop/lock.ts';
  const release = await acquireLock(process.argv[1], () => console.error('told'));
  console.log(release ? 'runs' : 'refused');
  if (release) setInterval(release, 1e9); // stays`;

test('one copy runs, hears of other launches, and its crash frees the way', async () => {
  const userData = mkdtempSync(join(tmpdir(), 'morvelo-lock-'));
  onTestFinished(() => rmSync(userData, { recursive: true }));

  const copies = await Promise.all([1, 2, 3, 4].map(() => launch(userData)));
  const [holder, ...others] = copies.filter(copy => copy.runs);
  if (!holder) throw new Error('no copy got the lock');
  expect(others).toEqual([]);

  expect(await launch(userData)).toMatchObject({ runs: false });
  expect(String(await once(holder.process.stderr, 'data'))).toMatch(/^told/);

  holder.process.kill('SIGKILL');
  await once(holder.process, 'exit');
  const next = await launch(userData);
  next.process.kill();
  expect(next.runs).toBe(true);
});

async function launch(userData: string) {
  const copy = spawn(process.execPath, ['--input-type=module', '--eval', PROGRAM, userData]);
  const [answer] = await once(copy.stdout, 'data');
  return { process: copy, runs: String(answer).trim() === 'runs' };
}
