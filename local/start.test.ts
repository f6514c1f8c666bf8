import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { expect, onTestFinished, test } from 'vitest';
import { connectTo, ownSystem } from '../tests/support/host.ts';
import { PASSWORD } from './sample/index.ts';

test('a second start finds the user signed in and his work as he left it', async () => {
  const data = await mkdtemp(join(tmpdir(), 'morvelo-start-'));
  onTestFinished(() => rm(data, { recursive: true }));

  const first = await start(data);
  await first.api.auth.signIn({ email: 'admin@alpha.test', password: PASSWORD });
  const summer = await first.api.semesters.create({
    name: 'صيف',
    startDate: '2027-07-01',
    endDate: '2027-08-31',
  });
  await first.stop();

  const second = await start(data);
  expect(await second.api.auth.getSession()).toMatchObject({ user: { email: 'admin@alpha.test' } });
  expect(await second.api.semesters.get(summer.id)).toEqual(summer);
});

/** On a computer with a key store and no display: the way in is the address that is printed. */
async function start(data: string) {
  const program = spawn(process.execPath, ['local/start.ts', '--data', data], {
    env: { PATH: process.env.PATH, DATABASE_URL: '', ...ownSystem(data) },
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  const ended = once(program, 'exit');
  async function stop() {
    program.kill();
    await ended;
  }
  onTestFinished(stop);

  for await (const line of createInterface(program.stdout)) {
    if (line.startsWith('http://')) return { api: connectTo(line).api, stop };
  }
  throw new Error('No address was printed');
}
