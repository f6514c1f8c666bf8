/*
 * Runs the pool, the handle and their errors against a real PostgreSQL server: resets, TLS,
 * refused statements, transactions and lost connections. The tests share one database, which holds
 * `centre`, but each starts with the right `DATABASE_URL` and without a cached pool. Several end
 * by counting `grades` and expect 0, so no test here may leave a grade behind.
 */
import { inspect } from 'node:util';
import { eq } from 'drizzle-orm';
import { afterEach, beforeAll, beforeEach, expect, onTestFinished, test } from 'vitest';
import { startDatabase } from '../tests/support/database.ts';
import { startRelay } from '../tests/support/relay.ts';
import { type Database, getDb, getPool, resetPool, schema } from './client.ts';
import { openPool } from './connection.ts';
import { Handle } from './handle.ts';

const { bookingRequests, grades, tenants } = schema;
const tenantId = crypto.randomUUID();
const centre = { id: tenantId, name: 'Gamma', slug: 'gamma', ownerEmail: 'owner@gamma.test' };

let url: string;
// Vitest calls the returned `database.stop` after the last test.
beforeAll(async () => {
  const database = await startDatabase();
  await database.db.insert(tenants).values(centre);
  url = database.url;
  return database.stop;
});
beforeEach(() => {
  process.env.DATABASE_URL = url;
});
// Without this, `getPool` would hand the next test the cached pool, whatever `DATABASE_URL` says
// by then.
afterEach(resetPool);

test('a new connection string counts from the next reset on, and statements that have begun are answered', async () => {
  const first = getPool();
  delete process.env.DATABASE_URL;
  expect(getPool()).toBe(first);

  // These are sent before the reset and not awaited, so some still wait for a connection when the
  // pool is told to end. All 12 must be answered before its size falls to 0.
  const moreThanConnections = Array.from({ length: 12 }, () => first.query('select pg_sleep(0.01)'));
  resetPool();
  expect(getPool).toThrow('DATABASE_URL is not set');
  await Promise.all(moreThanConnections);
  await expect.poll(() => first.size).toBe(0);
});

test('servers of the managed provider are reached over TLS, whatever the connection string says', async () => {
  process.env.DATABASE_TLS_DOMAIN = 'localhost';
  process.env.DATABASE_URL = `${url.replace('127.0.0.1', 'localhost')}?sslmode=disable`;
  await expect(getDb().select().from(grades)).rejects.toThrow('The server does not support SSL connections');
  delete process.env.DATABASE_TLS_DOMAIN;
});

const secret = 'Mona Adel';

// Each statement carries `secret` as a value. In the first, `id: undefined` lets the database
// choose a new id, so that the slug is what collides and not the primary key.
test.each<[code: string, constraint: string | undefined, (db: Database) => PromiseLike<unknown>]>([
  ['23505', 'tenants_slug_key', db => db.insert(tenants).values({ ...centre, id: undefined, name: secret })],
  [
    '23503',
    'grades_tenant_id_fkey',
    db => db.insert(grades).values({ tenantId: crypto.randomUUID(), name: secret }),
  ],
  [
    '23514',
    'booking_requests_student_gender_check',
    db =>
      db
        .insert(bookingRequests)
        .values({ tenantId, studentName: secret, parentPhone: '010', studentGender: 'mixed' as 'male' }),
  ],
  ['22P02', undefined, db => db.select().from(grades).where(eq(grades.id, secret))],
])(
  'a statement refused with %s, %s tells none of its values and keeps its connection',
  async (code, constraint, run) => {
    // A statement that succeeds gives undefined here, which fails the next check.
    const error = await run(getDb()).then(
      () => {},
      error => error,
    );
    expect(error).toMatchObject({ code, constraint });
    // Looks through causes and hidden properties too, since a log could print those as well.
    expect(inspect(error, { depth: null, showHidden: true })).not.toContain(secret);
    expect(getPool().size).toBe(1);
  },
);

test('a transaction that swallowed a failed statement says that it stored nothing', async () => {
  const work = getDb().transaction(async db => {
    await db.insert(grades).values({ tenantId, name: 'One' });
    // Repeats the id and slug of `centre`, so it fails. PostgreSQL then answers the commit with a
    // rollback, and the grade from the line before is lost although the callback ended normally.
    await db
      .insert(tenants)
      .values(centre)
      .catch(() => {});
  });
  await expect(work).rejects.toThrow('rolled back');
  expect(await getDb().$count(grades)).toBe(0);
});

test('a transaction on a standby server says that it takes no changes, not that it is aborted', async () => {
  await getPool().query(`create schema standby;
    create function standby.pg_current_xact_id() returns xid8 language plpgsql as $$ begin
      raise exception 'cannot execute pg_current_xact_id() during recovery' using errcode = '25006';
    end $$`);
  // `pg_catalog` is searched first unless the path names it. Named after `standby`, it lets the
  // function above hide the built-in one, so this server answers as a standby would.
  const pool = openPool(`${url}?options=-csearch_path%3Dstandby,pg_catalog,public`);
  onTestFinished(() => pool.end());
  const work = new Handle(pool).transaction(db => db.$count(grades));
  await expect(work).rejects.toMatchObject({ code: 'CONNECTION_LOST', cause: { code: '25006' } });
});

test('statements that still run after a failed transaction store nothing', async () => {
  const failed = Promise.withResolvers<void>();
  let late: Promise<unknown> | undefined;
  const work = getDb().transaction(async db => {
    const values = { tenantId, name: 'Late' };
    // The first insert is under way when the callback throws; the second starts only after the
    // transaction has ended. `allSettled` keeps their rejections from going unhandled meanwhile.
    late = Promise.allSettled([
      db.insert(grades).values(values),
      failed.promise.then(() => db.insert(grades).values(values)),
    ]);
    throw new Error('at once');
  });
  await expect(work).rejects.toThrow('at once');
  failed.resolve();
  expect(await late).toMatchObject([{ status: 'rejected' }, { status: 'rejected' }]);
  expect(await getDb().$count(grades)).toBe(0);
});

test('a second connection is refused inside a transaction, but not to work that outlasts it', async () => {
  const outer = getDb();
  // Three ways to ask for another connection: a new handle, a statement on the outer one, and a
  // transaction inside the transaction.
  const mistakes = [
    async () => getDb(),
    async () => outer.$count(grades),
    () => outer.transaction(async () => {}),
  ];
  for (const mistake of mistakes) {
    await expect(outer.transaction<unknown>(mistake)).rejects.toThrow('inside a transaction');
  }

  const ended = Promise.withResolvers<void>();
  const { later } = await outer.transaction(async () => {
    // The promise is wrapped in an object because an async function waits for a promise that it
    // returns. The transaction would then wait for `ended`, which is resolved only after it.
    return { later: ended.promise.then(() => getDb().$count(grades)) };
  });
  ended.resolve();
  expect(await later).toBe(0);
});

test('lost connections end neither the process nor the pool', async () => {
  const killOthers = `select pg_terminate_backend(pid) from pg_stat_activity
    where datname = current_database() and pid <> pg_backend_pid()`;
  const work = getDb().transaction(async db => {
    // `getPool` isn't refused inside a transaction, so this runs on a second connection and ends
    // the one that the transaction holds.
    await getPool().query(killOthers);
    await db.$count(tenants);
  });
  await expect(work).rejects.toMatchObject({ code: 'CONNECTION_LOST' });
  expect(await getDb().$count(tenants)).toBe(3);
});

test('a line that falls silent fails its statements and keeps none of the connections', async () => {
  const address = new URL(url);
  const relay = await startRelay(Number(address.port));
  address.port = String(relay.port);
  // Much shorter than the usual 5 and 60 seconds, so that the test sees both limits pass.
  const pool = openPool(address.href, { doubtMs: 1000, silenceMs: 2000 });
  onTestFinished(() => pool.end().then(relay.stop));
  const db = new Handle(pool);
  const count = async () => db.$count(grades);
  // Two counts at once, so that the pool has open connections through the relay before it falls
  // silent.
  await expect.poll(() => Promise.all([count(), count()])).toEqual([0, 0]);

  relay.pause();
  const outcomes = await Promise.allSettled([db.transaction(async () => {}), count(), count()]);
  expect(outcomes.map(({ status }) => status)).toEqual(['rejected', 'rejected', 'rejected']);
  // A connection that stayed in the pool would be given to the next statement and fail it again.
  await expect.poll(() => pool.size).toBe(0);
  relay.resume();
  await expect.poll(count).toBe(0);
});
