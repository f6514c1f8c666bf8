/*
 * Tries out on a running PostgreSQL server what a centre's login may do. The setup fills the
 * tables twice, for two centres, and logs in as the first, so `db` has that centre's rights while
 * `database` keeps the owner's. The expectations come from `tablesWithRights`, so a table added
 * there is tested too.
 */
import { eq } from 'drizzle-orm';
import type { PgTable } from 'drizzle-orm/pg-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startDatabase, type TestDatabase } from '../tests/support/database.ts';
import { fillTables, type Row } from '../tests/support/fill.ts';
import { schema } from './client.ts';
import { openPool } from './connection.ts';
import { Handle } from './handle.ts';
import { PERMISSION_CATALOG } from './permission-catalog.ts';
import type { Pool } from './pool.ts';
import { createTenantLogin, tablesWithRights } from './roles.ts';

let database: TestDatabase;
let own: Map<PgTable, Row>;
let others: Map<PgTable, Row>;
let pool: Pool;
let db: Handle;
beforeAll(async () => {
  database = await startDatabase();
  own = await fillTables(database.db);
  others = await fillTables(database.db);
  // The colon, space and percent sign must survive the connection string, where `createLogin`
  // writes them as `a%20password%3A%2050%25`.
  const url = await createTenantLogin(database.url, own.get(schema.tenants)?.id as string, 'a password: 50%');
  pool = openPool(url);
  db = new Handle(pool);
});
afterAll(async () => {
  await pool.end();
  await database.stop();
});

const { permissions } = schema;
const centresOwn = tablesWithRights.flatMap(({ table, rights }) =>
  rights && table !== permissions ? table : [],
);
const webApplications = tablesWithRights.flatMap(({ table, rights }) => (rights ? [] : table));
/**
 * PostgreSQL gives this code both for a missing grant and for a new row that a policy rejects, so
 * one expectation fits either barrier.
 */
const refused = { code: '42501' };

test("a centre's login reaches its own rows in every table, and no other centre's", async () => {
  for (const table of centresOwn) {
    const row = own.get(table) ?? {};
    expect(await db.select().from(table)).toEqual([row]);
    await expect(db.insert(table).values(others.get(table) ?? {})).rejects.toMatchObject(refused);
    // Without a condition the update would reach both centres' rows, so a single returned row
    // shows that the policy confines it. The email log grants no update.
    if (table !== schema.emailLog) expect(await db.update(table).set(row).returning()).toEqual([row]);
  }
});

test('the catalogue that all centres share takes nothing from them but its own keys', async () => {
  const headings = { key: 'a.heading', label: 'Call 0100 123 4567', category: 'core' };
  const count = await db.$count(permissions);
  await db.insert(permissions).values(PERMISSION_CATALOG).onConflictDoNothing();
  await expect(db.insert(permissions).values(headings)).rejects.toMatchObject(refused);
  await expect(db.delete(permissions)).rejects.toMatchObject(refused);
  expect(await db.$count(permissions)).toBe(count);

  // The owner takes on this role, since its password is shared by all tests on this server.
  const sharedPool = openPool(`${database.url}?options=-c%20role%3Dmorvelo_app`);
  const sharedDb = new Handle(sharedPool);
  await sharedDb.insert(permissions).values(headings);
  await sharedDb.delete(permissions).where(eq(permissions.key, headings.key));
  expect(await sharedDb.$count(schema.students)).toBe(2);
  await sharedPool.end();
});

test('the tables of the web applications are out of reach', async () => {
  for (const table of webApplications) await expect(db.$count(table)).rejects.toMatchObject(refused);
});

test('logins can be made at the same moment', async () => {
  const tenantId = crypto.randomUUID();
  // All eight ask for the same login. The lock in `createLogin` lets one create it; the other
  // seven find it and only set the password again, so one distinct connection string remains.
  const logins = Array.from({ length: 8 }, () => createTenantLogin(database.url, tenantId, 'the same'));
  expect(new Set(await Promise.all(logins)).size).toBe(1);
});
