/*
 * Runs `db/create.ts` as its own process, as a person would, with logins of different rights, and
 * checks its exit code, its output and what the logins can see afterwards. The order of the tests
 * counts: roles and databases stay on the server, and the last test works on the database `first`
 * that the first one filled.
 */
import { execFile } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { Client } from 'pg';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startPostgres } from '../local/machine/postgres.ts';
import { schema } from './client.ts';
import { openPool } from './connection.ts';
import { Handle } from './handle.ts';
import { createTenantLogin } from './roles.ts';

// A server of its own, since roles belong to the whole server and other tests need theirs.
let server: Awaited<ReturnType<typeof startPostgres>>;
let dataDir: string;
beforeAll(async () => {
  dataDir = await mkdtemp(join(tmpdir(), 'morvelo-create-'));
  server = await startPostgres({ dataDir, disposable: true });
});
afterAll(async () => {
  await server.stop();
  await rm(dataDir, { recursive: true });
});

/**
 * Without `login`, this is the login that the server was started with. The roles made in these
 * tests all have the password `secret`.
 */
const inDatabase = (name: string, login?: string) => {
  const url = new URL(server.url);
  url.pathname = name;
  return login ? Object.assign(url, { username: login, password: 'secret' }).href : url.href;
};

/**
 * Returns the result of the last statement. The empty query only gives `result` a value to start
 * from.
 */
async function run(url: string, ...statements: string[]) {
  const client = new Client(url);
  await client.connect();
  try {
    let result = await client.query('');
    for (const statement of statements) result = await client.query(statement);
    return result;
  } finally {
    await client.end();
  }
}

/**
 * `execFile` rejects when the exit code isn't 0, so the catch brings failures into the same form
 * as successes.
 */
const runCreate = (url: string) =>
  promisify(execFile)(process.execPath, ['db/create.ts'], { env: { ...process.env, DATABASE_URL: url } })
    .then(output => ({ code: 0, ...output }))
    .catch(({ code, stdout, stderr }) => ({ code, stdout, stderr }));

/** How many other centres a centre's own login can see. */
async function countOthers(database: string) {
  const url = inDatabase(database);
  // The slug is unique, so this works once in each database. The login made below belongs to a
  // random centre, so a count of 0 means that row security hides this row.
  await run(url, `insert into tenants (name, slug, owner_email) values ('other', 'other', '-')`);
  const pool = openPool(await createTenantLogin(url, randomUUID(), 'secret'));
  return new Handle(pool).$count(schema.tenants).finally(() => pool.end());
}

test('a login that may not make the application’s roles says how they come, and the next run gives them their rights', async () => {
  // `maker` owns the database and can create tables there, but has no right to create roles.
  await run(server.url, `create role maker login password 'secret'`, 'create database first owner maker');
  const refused = await runCreate(inDatabase('first', 'maker'));
  expect(refused).toMatchObject({ code: 1, stdout: 'Created the schema.\n' });
  // The refused run prints the statements for the two roles, which a stronger login then runs as
  // they stand.
  const advice = refused.stderr.match(/create role .+;/g);
  expect(advice).toHaveLength(2);
  await run(server.url, ...advice);
  // The tables exist now, so this run goes through `addMissingTables`, which gives the rights and
  // prints the note about backups.
  const given = await runCreate(inDatabase('first', 'maker'));
  expect(given).toMatchObject({ code: 0, stderr: '' });
  expect(given.stdout).toContain('check the backups');
  expect(await countOthers('first')).toBe(0);

  // Another program's login still sees all centres.
  await run(server.url, `create role portal login password 'secret'`);
  await run(inDatabase('first'), 'grant select on tenants to portal');
  const { rows } = await run(inDatabase('first', 'portal'), 'select name from tenants');
  expect(rows).toEqual([{ name: 'other' }]);
});

test('in a new database the application has its rights at once', async () => {
  await run(server.url, 'create database second');
  // The exact output matters: after creating the schema, the script ends without the steps for
  // existing databases.
  expect(await runCreate(inDatabase('second'))).toMatchObject({ code: 0, stdout: 'Created the schema.\n' });
  expect(await countOthers('second')).toBe(0);
});

test('a login with too few rights is told which login to use, and what is missing', async () => {
  await run(server.url, `create role clerk login password 'secret'`);
  // Gives `clerk` something to repair. Building the index needs the owner of `groups`, so
  // PostgreSQL refuses it and `explain` looks up `maker`, who created the tables in the first
  // test.
  await run(inDatabase('first'), 'drop index idx_groups_branch');
  const { code, stdout, stderr } = await runCreate(inDatabase('first', 'clerk'));
  expect(code).toBe(1);
  expect(stdout).toContain('must be owner of table groups. Run this again with the login maker.');
  expect(stdout).toContain('Missing in groups: CREATE INDEX idx_groups_branch');
  expect(stderr).not.toContain('    at '); // no stack trace
});
