import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, statSync } from 'node:fs';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Client } from 'pg';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { reasonOnWindows, startPostgres } from './postgres.ts';

let dataDir: string;
beforeAll(async () => {
  dataDir = await mkdtemp(join(tmpdir(), 'morvelo-postgres-'));
});
afterAll(() => rm(dataDir, { recursive: true, force: true }));

async function query(url: string, sql: string) {
  const client = new Client(url);
  await client.connect();
  return client.query(sql).finally(() => client.end());
}

test('a second start finds the running server, and a later one its data', async () => {
  const first = await startPostgres({ dataDir });
  const second = await startPostgres({ dataDir });
  expect(second.url).toBe(first.url);
  await query(first.url, 'create table kept (id int)');
  await first.stop();

  const later = await startPostgres({ dataDir });
  await query(later.url, 'select * from kept');
  await later.stop();
});

test('the server ends with the process that started it, even if that is killed', async () => {
  const script = `import { startPostgres } from './local/machine/postgres.ts';
    console.log((await startPostgres({ dataDir: ${JSON.stringify(dataDir)} })).url);
    setInterval(() => {}, 1000);`;
  const parent = spawn(process.execPath, ['--input-type=module', '-e', script]);
  await once(parent.stdout, 'data');
  parent.kill('SIGKILL');
  await expect.poll(() => existsSync(join(dataDir, 'cluster/postmaster.pid'))).toBe(false);
});

test.each([
  [Object.assign(new Error('PostgreSQL did not start'), { code: 3221225477 }), 'Redistributable'],
  [new Error('child process was terminated by exception 0xC0000005'), 'Redistributable'],
  [new Error('Execution by a user with administrative permissions'), 'as administrator'],
])('on Windows %s has a reason', (error, reason) => {
  expect(reasonOnWindows(error, '')).toContain(reason);
});

test.skipIf(process.platform === 'win32')('what a killed server left is no obstacle', async () => {
  const lock = join(dataDir, 'cluster/postmaster.pid');
  const killed = await startPostgres({ dataDir });
  const [pid, ...rest] = (await readFile(lock, 'utf8')).split('\n');
  const straggler = new Client(killed.url).on('error', () => {});
  await straggler.connect();
  const [{ backend }] = (await straggler.query('select pg_backend_pid() as backend')).rows;
  process.kill(backend, 'SIGSTOP'); // on a busy machine, this process may end later than the server
  process.kill(Number(pid), 'SIGKILL');
  setTimeout(() => process.kill(backend, 'SIGCONT'), 1000);
  await expect(query(killed.url, 'select 1')).rejects.toThrow();
  // The process id in the lock file now belongs to another process of the same account.
  const sleeper = spawn('sleep', ['60'], { uid: statSync(lock).uid });
  await writeFile(lock, [sleeper.pid, ...rest].join('\n'));

  const server = await startPostgres({ dataDir });
  await query(server.url, 'select * from kept');
  await server.stop();
  sleeper.kill();
});
