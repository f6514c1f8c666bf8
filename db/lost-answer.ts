import { setTimeout as wait } from 'node:timers/promises';
import type { Pool } from './pool.ts';

/*
 * When the line breaks after a change was sent off, only the answer may be lost. Told as a failure, the change would
 * be made again: a second sale, a second payment.
 */

/** The change may have been stored, and nobody can be asked. */
export class OutcomeUnknownError extends Error {
  readonly code = 'OUTCOME_UNKNOWN';
  constructor() {
    super('Connection terminated before the database said whether it had stored the change');
  }
}

/** Of a statement outside a transaction. Any other does no harm when it is sent a second time. */
export const addsRowsEachTime = (statement: string) =>
  statement.startsWith('insert ') && !statement.includes(' on conflict ');

export const isRead = (statement: string) => /^\s*\(?\s*select\b/i.test(statement);

/** How long a person is kept waiting for the line to come back. */
const PATIENCE_MS = 10_000;
const PAUSE_MS = 250;

/** Whether the transaction whose commit went unanswered has been committed. */
export async function wasCommitted(pool: Pool, id: string) {
  const timeIsUp = wait(PATIENCE_MS, 'unknown', { ref: false });
  for (let pauseMs = 0; ; pauseMs = PAUSE_MS) {
    const status = await Promise.race([timeIsUp, wait(pauseMs).then(() => askStatus(pool, id))]);
    if (status === 'unknown') throw new OutcomeUnknownError();
    if (status === 'committed' || status === 'aborted') return status === 'committed';
  }
}

/** A server that never got the commit still waits for it, with all its locks: that session is ended. */
async function askStatus(pool: Pool, id: string): Promise<string | undefined> {
  const question = `select pg_xact_status($1::xid8) as status, (
    select count(pg_terminate_backend(pid)) from pg_stat_activity
    where backend_xid = xid($1::xid8) and state = 'idle in transaction')`;
  return pool.query(question, [id]).then(
    ({ rows }) => rows[0].status,
    () => undefined,
  );
}
