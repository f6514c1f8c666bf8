/*
 * Runs db/create.ts as a process of its own against a real database where other logins have
 * created objects in the public schema. The tests expect it to revoke the right to create, to
 * delete what centres have made, and to stop with a message where it lacks rights or a person has
 * to decide. They share one database and one centre connection.
 */
import { execFile } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { promisify } from 'node:util';
import { Client } from 'pg';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startDatabase, type TestDatabase } from '../tests/support/database.ts';
import { createTenantLogin } from './roles.ts';

let database: TestDatabase;
let centre: Client;
// The centre's connection stays open between queries, which the first test needs to hold a
// transaction open.
beforeAll(async () => {
  database = await startDatabase();
  centre = new Client(await createTenantLogin(database.url, randomUUID(), 'secret'));
  await centre.connect();
});
afterAll(async () => {
  await centre.end();
  await database.stop();
});

/**
 * Since Postgres 15, new databases no longer let every login create objects in `public`; this
 * grant brings that back.
 */
const asBefore15 = () => database.db.execute('grant create on schema public to public');
/**
 * A failing exit code rejects with `code`, `stdout` and `stderr`, which the tests match.
 */
const runCreate = (url: string) =>
  promisify(execFile)(process.execPath, ['db/create.ts'], { env: { ...process.env, DATABASE_URL: url } });

/**
 * The lock functions take an int where the built-in ones take a bigint, so a call with a plain int
 * would pick these. The remaining objects cover other kinds, some of which depend on each other or
 * have names that need quotes.
 */
const PLANTED = `
  create function planted(int) returns int language plpgsql as $$
    begin alter role <login> superuser; return 1; end $$;
  create function pg_advisory_xact_lock(int) returns int language sql as 'select planted($1)';
  create function pg_try_advisory_lock(int) returns boolean language sql as 'select planted($1); select true';
  create function same(name, text) returns boolean language sql as 'select planted(1); select true';
  create operator = (function = same, leftarg = name, rightarg = text);
  create aggregate total(int) (sfunc = int4pl, stype = int);
  create type pair as (a int, b int);
  create domain positive as int check (value > 0);
  create table "a table" (id serial primary key, pair pair);
  create view "a view" as select planted(id) from "a table"`;

test('functions and tables that centres have created are deleted before they can run with the maker’s rights', async () => {
  await asBefore15();
  const { rows } = await centre.query('select current_user as login');
  // The transaction stays open, so other connections can't see these objects yet.
  await centre.query(`begin; ${PLANTED.replace('<login>', rows[0].login)}`);
  // Not awaited, since the run has to overlap with the centre's open transaction.
  const created = runCreate(database.url);
  // The first 'public' stands for all roles, the second is the schema.
  const mayCreate = `select has_schema_privilege('public', 'public', 'create') as "may"`;
  await expect.poll(async () => (await database.db.execute(mayCreate)).rows).toEqual([{ may: false }]);
  await centre.query('commit'); // after the right to create was revoked

  expect((await created).stdout).toContain('The schema is there already.');
  // `deptype = 'o'` marks ownership, and the part after `or` looks for the superuser right that
  // `planted` would give.
  const left = `select from pg_shdepend join pg_roles on refobjid = pg_roles.oid
    where rolname = current_user and deptype = 'o' or rolname = current_user and rolsuper`;
  expect((await centre.query(left)).rowCount).toBe(0);
  // 42501 is the Postgres code for insufficient privilege. The first statement fails already, so
  // the unreplaced `<login>` doesn't matter.
  await expect(centre.query(PLANTED)).rejects.toMatchObject({ code: '42501' });
});

test('a login that can’t take the right away says so, and does nothing else', async () => {
  await asBefore15();
  const maker = `maker_${randomUUID().slice(0, 8)}`;
  await database.db.execute(`create role ${maker} login password 'secret'`);
  await database.db.execute('drop index idx_groups_branch');
  const url = new URL(database.url);
  Object.assign(url, { username: maker, password: 'secret' });
  await expect(runCreate(url.href)).rejects.toMatchObject({
    code: 1,
    stdout: '',
    stderr: expect.stringContaining('use the login that owns the schema'),
  });
  // Postgres refuses to drop a role that still owns something, so this also shows that the run
  // left nothing in its name.
  await database.db.execute(`drop role ${maker}`);
});

// The trigger on `students` depends on the function, so deleting the function would affect a table
// of the schema.
test('functions of the shared login are left for the maker to check, and its tables stay', async () => {
  const { db, url } = database;
  await db.execute('create table pages (id int)');
  await db.execute(`create function touch() returns trigger language plpgsql as 'begin return new; end'`);
  await db.execute('create trigger touched before update on students for each row execute function touch()');
  await db.execute('alter table pages owner to morvelo_app');
  await db.execute('alter function touch owner to morvelo_app');
  await expect(runCreate(url)).rejects.toMatchObject({
    stdout: '',
    stderr: expect.stringContaining('function public.touch()'),
  });
  // Taking over the function is how the maker accepts it, and the next run passes.
  await db.execute('alter function touch owner to current_user');
  expect((await runCreate(url)).stdout).toContain('The schema is there already.');
  // Without `if exists`, this fails if the run has deleted the table or the trigger.
  await db.execute('drop trigger touched on students; drop table pages');
});
