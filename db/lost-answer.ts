import { setTimeout as wait } from 'node:timers/promises';
import type { Pool } from './pool.ts';

/*
 * If the connection breaks after a change was sent, the change may be stored although there is no answer. If that were
 * reported as a failure, people would make the change again: a second sale, a second payment.
 */

/** The change may have been stored, and there is no way to find out. */
export class OutcomeUnknownError extends Error {
  readonly code = 'OUTCOME_UNKNOWN';
  constructor() {
    super('Connection terminated before the database said whether it had stored the change');
  }
}

/** Other statements do no harm if they are sent a second time. */
export const addsRowsEachTime = (statement: string) =>
  statement.startsWith('insert ') && !statement.includes(' on conflict ');

export const isRead = (statement: string) => /^\s*\(?\s*select\b/i.test(statement);

/** How long the user waits for the connection to come back. */
const PATIENCE_MS = 10_000;
const PAUSE_MS = 250;

/** For a transaction whose `commit` got no answer. */
export async function wasCommitted(pool: Pool, id: string) {
  const timeIsUp = wait(PATIENCE_MS, 'unknown', { ref: false });
  for (let pauseMs = 0; ; pauseMs = PAUSE_MS) {
    const status = await Promise.race([timeIsUp, wait(pauseMs).then(() => askStatus(pool, id))]);
    if (status === 'unknown') throw new OutcomeUnknownError();
    if (status === 'committed' || status === 'aborted') return status === 'committed';
  }
}

/** If the server never got the `commit`, the transaction still holds its locks: then this ends its session. */
async function askStatus(pool: Pool, id: string): Promise<string | undefined> {
  const question = `select pg_xact_status($1::xid8) as status, (
    select count(pg_terminate_backend(pid)) from pg_stat_activity
    where backend_xid = xid($1::xid8) and state = 'idle in transaction')`;
  return pool.query(question, [id]).then(
    ({ rows }) => rows[0].status,
    () => undefined,
  );
}
