import dns from 'node:dns';
import { Client, escapeIdentifier } from 'pg';
import { afterEach, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { startDatabase } from '../tests/support/database.ts';
import { startRelay } from '../tests/support/relay.ts';
import { openPool } from './connection.ts';
import type { Pool } from './pool.ts';
import { createTenantLogin } from './roles.ts';

let url: string;
let ownerUrl: string;
beforeAll(async () => {
  const database = await startDatabase();
  ownerUrl = database.url;
  url = await createTenantLogin(ownerUrl, crypto.randomUUID(), 'a password');
  return database.stop;
});

let pool: Pool;
afterEach(() => pool.end());

const times = <T>(count: number, work: () => Promise<T>) => Promise.all(Array.from({ length: count }, work));

/** Cancels the sleeping statement repeatedly, since on a busy machine it may not have begun yet. */
async function woken<T>(asleep: Promise<T>) {
  let isOver = false;
  asleep.then(() => {
    isOver = true;
  });
  while (!isOver)
    await pool.query(`select pg_cancel_backend(pid) from pg_stat_activity where query like '%sleep(60)'`);
  return asleep;
}

test('a page’s reads share two connections, and those stuck behind a slow one get another', async () => {
  pool = openPool(url);
  await times(20, () => pool.query('select 1'));
  expect(pool.size).toBe(2);

  const asleep = times(2, () => pool.query('select pg_sleep(60)').catch(error => error.code));
  await times(20, () => pool.query('select 1'));
  expect(await woken(asleep)).toEqual(['57014', '57014']);
});

test('an unused window soon keeps only one connection, and after some minutes none', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  pool = openPool(url);
  await times(20, () => pool.query('select 1'));
  vi.advanceTimersByTime(10_000);
  expect(pool.size).toBe(1);
  vi.advanceTimersByTime(3 * 60_000);
  expect(pool.size).toBe(1);
  vi.advanceTimersByTime(60_000);
  expect(pool.size).toBe(0);
});

test('the server soon closes the connections of a computer that lost its power', async () => {
  pool = openPool(url);
  const { rows } = await pool.query(
    `select name, setting from pg_settings where name like 'tcp_keepalives%' order by name`,
  );
  expect(rows.map(({ setting }) => setting)).toEqual(['3', '60', '10']);
});

test('a transaction has its connection for itself', async () => {
  pool = openPool(url);
  const line = await pool.take();
  await line.query('begin; create temporary table mine ()');
  const isThere = `select to_regclass('pg_temp.mine') is not null as found`;
  const others = await times(10, () => pool.query(isThere));
  expect(others.filter(({ rows }) => rows[0].found)).toEqual([]);
  expect((await line.query(isThere)).rows).toEqual([{ found: true }]);
  await line.query('rollback');
  line.release(false);
});

test('a transaction that begins behind a slow report goes on elsewhere', async () => {
  pool = openPool(url);
  await pool.query('select 1');
  const report = pool.query('select pg_sleep(60)').catch(error => error.code);
  const line = await pool.take();
  await line.query('begin');
  await line.query('commit');
  line.release(false);
  expect(await woken(report)).toBe('57014');
});

test('a change waits for no slow read while another connection is free', async () => {
  pool = openPool(url);
  await times(20, () => pool.query('select 1'));
  const report = pool.query('select pg_sleep(60)').catch(error => error.code);
  const short = times(3, () => pool.query('select pg_sleep(0.1)'));
  await pool.query('update grades set name = name');
  await short;
  expect(await woken(report)).toBe('57014');
});

test('if a connection dies silently, a read is sent again on a new one, which later changes use too', async () => {
  const address = new URL(url);
  const relay = await startRelay(Number(address.port));
  address.port = String(relay.port);
  pool = openPool(address.href, { doubtMs: 1000, silenceMs: 3_600_000 });
  await times(20, () => pool.query('select 1'));

  relay.forget();
  await pool.query('select 1');
  await pool.query('update grades set name = name');
  const line = await pool.take();
  await line.query('begin');
  await line.query('commit');
  line.release(false);
  relay.stop(); // or the pool would wait for the dead connection to end
});

test('a page that is opened after a night’s sleep reads all on new connections', async () => {
  const address = new URL(url);
  const relay = await startRelay(Number(address.port));
  address.port = String(relay.port);
  pool = openPool(address.href);
  const page = () => times(20, () => pool.query('select 1'));
  await page();
  relay.expire();
  expect(await page()).toHaveLength(20);
  onTestFinished(relay.stop);
});

test('a long report isn’t cut off while the database answers, and reads fail soon if it doesn’t', async () => {
  const address = new URL(url);
  const relay = await startRelay(Number(address.port));
  address.port = String(relay.port);
  pool = openPool(address.href, { doubtMs: 500, silenceMs: 5000 });
  const { rows } = await pool.query(`select 'done' as report from pg_sleep(3)`);
  expect(rows).toEqual([{ report: 'done' }]);

  relay.pause();
  const read = () => pool.query('select 1').catch(error => error.code);
  expect(await times(5, read)).toEqual(Array(5).fill('CONNECTION_LOST'));
  expect(await read()).toBe('CONNECTION_LOST'); // while the first ones still have no answer
  relay.resume();
  expect(await pool.query('select 1')).toMatchObject({ rowCount: 1 });
});

test.each(['open', 'new'])('a save waits for a silent line, on %s connections', async kind => {
  const address = new URL(url);
  const relay = await startRelay(Number(address.port));
  address.port = String(relay.port);
  pool = openPool(address.href, { doubtMs: 200, silenceMs: 60_000 });
  if (kind === 'open') await times(20, () => pool.query('select 1'));
  relay.pause();
  setTimeout(relay.resume, 2000);
  await pool.query('select 1'); // like the permission check before a save
  expect(await pool.query('update grades set name = name')).toMatchObject({ command: 'UPDATE' });
  onTestFinished(relay.stop);
});

test('a name that could not be looked up on a silent line is looked up again', async () => {
  const giveUp = (_host: string, _options: object, done: (error: Error) => void) =>
    setTimeout(done, 2000, new Error('getaddrinfo EAI_AGAIN'));
  const spy = vi.spyOn(dns, 'lookup').mockImplementationOnce(giveUp as unknown as typeof dns.lookup);
  onTestFinished(() => spy.mockRestore());
  const address = new URL(url);
  address.hostname = 'localhost';
  pool = openPool(address.href, { doubtMs: 1000, silenceMs: 60_000 });
  await pool.query('update grades set name = name');
  expect(spy).toHaveBeenCalledTimes(2);
});

test('a computer that was busy for long while it connected still hears the database', async () => {
  pool = openPool(url, { doubtMs: 500, silenceMs: 60_000 });
  const read = pool.query('select 1');
  setImmediate(() => Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 1000));
  expect(await read).toMatchObject({ rowCount: 1 });
});

test('a window that is refused a further connection waits for one of its own', async () => {
  const owner = openPool(ownerUrl);
  await owner.query(`alter role ${escapeIdentifier(new URL(url).username)} connection limit 1`);
  await owner.end();
  pool = openPool(url);
  const transaction = async () => {
    const line = await pool.take();
    await line.query('begin');
    await line.query('commit');
    line.release(false);
  };
  await Promise.all([times(5, transaction), times(20, () => pool.query('select 1'))]);
  expect(pool.size).toBe(1);
});

test('a read that waits behind a report gets a connection as soon as the server accepts one', async () => {
  const owner = openPool(ownerUrl);
  onTestFinished(() => owner.end());
  const limit = (count: number) =>
    owner.query(`alter role ${escapeIdentifier(new URL(url).username)} connection limit ${count}`);
  await limit(1);
  pool = openPool(url, { doubtMs: 3_600_000, silenceMs: 3_600_000 });
  await pool.query('select 1');
  const report = pool.query('select pg_sleep(60)').catch(error => error.code);
  const connect = vi.spyOn(Client.prototype, 'connect');
  onTestFinished(() => connect.mockRestore());
  const read = pool.query('select 1');
  await expect.poll(() => connect.mock.settledResults.map(({ type }) => type)).toContain('rejected');
  await limit(-1);
  expect(await read).toMatchObject({ rowCount: 1 });
  await owner.query(`select pg_cancel_backend(pid) from pg_stat_activity where query like '%sleep(60)'`);
  expect(await report).toBe('57014');
});

test.each(['08P01', 'XX000'])('an insert isn’t reported as failed if a pooler says %s', async code => {
  pool = openPool(ownerUrl);
  await pool.query(`create or replace function lose_answer() returns text language plpgsql as $$ begin
    raise exception 'server conn crashed?' using errcode = '${code}';
  end $$`);
  const insert = pool.query('insert into verification (id) select lose_answer()');
  await expect(insert).rejects.toMatchObject({ code: 'OUTCOME_UNKNOWN' });
});

test('after a failover, the second save finds the server that takes changes', async () => {
  const owner = openPool(ownerUrl);
  onTestFinished(() => owner.end());
  const login = escapeIdentifier(new URL(url).username);
  await owner.query(`alter role ${login} set default_transaction_read_only = on`);
  pool = openPool(url);
  await times(20, () => pool.query('select 1'));
  await owner.query(`alter role ${login} reset default_transaction_read_only`);
  const save = () => pool.query('update grades set name = name');
  await expect(save()).rejects.toMatchObject({ code: 'CONNECTION_LOST', isUnanswered: false });
  expect(await save()).toMatchObject({ command: 'UPDATE' });
});
