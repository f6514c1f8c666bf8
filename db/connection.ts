import type { Socket } from 'node:net';
import { Client, type ClientConfig, DatabaseError, Pool, type PoolClient, type QueryConfig } from 'pg';
import { parseIntoClientConfig } from 'pg-connection-string';
import { addsRowsEachTime, OutcomeUnknownError } from './lost-answer.ts';

/** Servers of the managed database provider are reached over verified TLS, whatever the string asks for. */
export function connectionOptions(connectionString: string): ClientConfig {
  const options = parseIntoClientConfig(connectionString);
  return isManaged(options.host) ? { ...options, ssl: { rejectUnauthorized: true } } : options;
}

function isManaged(host = '') {
  const domain = process.env.DATABASE_TLS_DOMAIN || 'db.morvelo.example';
  return `.${host}`.toLowerCase().endsWith(`.${domain}`);
}

/** A new connection costs several round trips. Under five minutes, after which an unused database may sleep. */
const KEEP_IDLE_MS = 4 * 60_000;

/** Generous: a sleeping database takes seconds to wake, and a statement may wait for another's lock. */
const TIMEOUTS = { connectMs: 30_000, silenceMs: 60_000 };

export function openPool(connectionString: string, { connectMs, silenceMs } = TIMEOUTS) {
  const pool = new Pool({
    ...connectionOptions(connectionString),
    max: 5,
    idleTimeoutMillis: KEEP_IDLE_MS,
    connectionTimeoutMillis: connectMs,
    // Or a router forgets the idle line, and the next statement waits on it in vain.
    keepAlive: true,
    keepAliveInitialDelayMillis: 30_000,
  });
  dropSilentConnections(pool, silenceMs);
  // Unheard, a connection that drops would end the process: `error` is the pool's voice for the idle
  // ones, and a connection's own for those in use, whose statements fail and tell their callers.
  pool.on('error', error => console.warn('[db] an idle connection was lost:', error.message));
  pool.on('connect', connection => connection.on('error', () => {}));
  pool.query = keepConnection(pool);
  return pool;
}

/** The driver's own time-out fails the statement but keeps the connection, where the next one would wait again. */
function dropSilentConnections(pool: Pool, silenceMs: number) {
  const socketOf = (client: PoolClient) => (client as unknown as Client).connection.stream as Socket;
  pool.on('connect', client => {
    const socket = socketOf(client);
    socket.on('timeout', () => socket.destroy(new Error('The database did not answer in time')));
  });
  pool.on('acquire', client => socketOf(client).setTimeout(silenceMs));
  pool.on('release', (_error, client) => socketOf(client).setTimeout(0));
}

/** The pool's own way to run a statement closes the connection when the statement is refused. */
const keepConnection = (pool: Pool) =>
  (async (statement: string | QueryConfig, values?: unknown[]) => {
    const connection = await pool.connect();
    let broken = false;
    try {
      return await connection.query(statement, values);
    } catch (error) {
      broken = !isRefusal(error);
      const text = typeof statement === 'string' ? statement : statement.text;
      throw error instanceof DatabaseError || !addsRowsEachTime(text) ? error : new OutcomeUnknownError();
    } finally {
      connection.release(broken);
    }
  }) as Pool['query'];

/** A server that shuts down or ends the session says so a moment before it hangs up: that line serves nobody. */
const isRefusal = (error: unknown) => error instanceof DatabaseError && !/^(08|57P)/.test(error.code ?? '');

/** Does a piece of work on a connection of its own, all of it or nothing. */
export async function asOneTransaction<T>(connectionString: string, work: (client: Client) => Promise<T>) {
  const client = new Client(connectionOptions(connectionString));
  await client.connect();
  try {
    await client.query('begin');
    const result = await work(client);
    await client.query('commit');
    return result;
  } finally {
    await client.end();
  }
}
