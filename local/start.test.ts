/*
 * Runs the start and seed programs as separate processes on a temporary folder, and checks what
 * survives from one run to the next. `start` waits for the printed address and returns a client
 * for it together with a way to stop the program. Runs on the same folder have to follow one
 * another, so each one is stopped before the next begins.
 */
import { execFile, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { promisify } from 'node:util';
import { expect, onTestFinished, test } from 'vitest';
import { asOneTransaction } from '../db/connection.ts';
import { createSchema } from '../db/create.ts';
import { connectTo, ownSystem } from '../tests/support/host.ts';
import { startPostgres } from './machine/postgres.ts';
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
  // Waits for the process to exit, so that the second start doesn't meet the first one still using
  // the folder.
  await first.stop();

  const second = await start(data);
  // The second client doesn't sign in, so the user must still be known from the first run.
  expect(await second.api.auth.getSession()).toMatchObject({ user: { email: 'admin@alpha.test' } });
  expect(await second.api.semesters.get(summer.id)).toEqual(summer);
});

test('a folder with the tables of another version leads to the seed, which makes them anew', async () => {
  const data = await mkdtemp(join(tmpdir(), 'morvelo-start-'));
  onTestFinished(() => rm(data, { recursive: true }));
  const server = await startPostgres({ dataDir: join(data, 'postgres') });
  await createSchema(server.url);
  // Makes the tables differ from the current schema in one column, as those of another version
  // would.
  await asOneTransaction(server.url, client => client.query('alter table groups drop column capacity'));
  await server.stop();

  // `run` rejects if the program exits with an error. The error carries the exit code and the
  // output, so it is kept as the value to check.
  const refused = await run('local/start.ts', '--data', data).catch(error => error);
  expect(refused).toMatchObject({ code: 1, stderr: expect.stringContaining('another version: groups.') });
  // Takes the options from the printed command, so the test also proves that the advice works.
  // They are split at spaces, so no single option may contain one.
  const [, options = ''] = /npm run seed -- (.+)/.exec(refused.stderr) ?? [];
  await run('local/seed.ts', ...options.split(' '));
  const { api } = await start(data);
  await api.auth.signIn({ email: 'admin@alpha.test', password: PASSWORD });
  // A number here shows that the seed has restored the dropped column and filled it.
  expect(await api.groups.list()).toContainEqual(expect.objectContaining({ capacity: expect.any(Number) }));
});

const run = (...args: string[]) => promisify(execFile)(process.execPath, args);

/** Starts the application without a display, so that it prints the address of its page. */
async function start(data: string) {
  const program = spawn(process.execPath, ['local/start.ts', '--data', data], {
    env: { PATH: process.env.PATH, DATABASE_URL: '', ...ownSystem(data) },
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  // Listens from the beginning, so an exit before `stop` isn't missed. The promise stays settled,
  // so `stop` may be called by the test and again at its end.
  const ended = once(program, 'exit');
  async function stop() {
    program.kill();
    await ended;
  }
  // Registered before the wait for the address, so the program ends even if none appears. Vitest
  // calls these in reverse order, so this happens before the folder is removed.
  onTestFinished(stop);

  for await (const line of createInterface(program.stdout)) {
    if (line.startsWith('http://')) return { api: connectTo(line).api, stop };
  }
  // Reached when the output ends, for instance because the program exited early.
  throw new Error('No address was printed');
}
