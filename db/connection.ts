import { Client, type ClientConfig } from 'pg';
import { parseIntoClientConfig } from 'pg-connection-string';
import { Pool, type Timeouts } from './pool.ts';

/**
 * PgBouncer before 1.20 refuses every login that carries `options`, which is why ours do: when a window closes while it
 * waits for answers, such a PgBouncer gives them to another window. The setting itself changes nothing.
 */
const KEEPS_OUT_OLD_POOLERS = '-c standard_conforming_strings=on';

/** Servers of the managed database provider are reached over verified TLS, whatever the string asks for. */
export function connectionOptions(connectionString: string): ClientConfig {
  const given = parseIntoClientConfig(connectionString);
  const options = { ...given, options: [given.options, KEEPS_OUT_OLD_POOLERS].filter(Boolean).join(' ') };
  return isManaged(options.host) ? { ...options, ssl: { rejectUnauthorized: true } } : options;
}

function isManaged(host = '') {
  const domain = process.env.DATABASE_TLS_DOMAIN || 'db.morvelo.example';
  return `.${host}`.toLowerCase().endsWith(`.${domain}`);
}

/** Generous: a sleeping database takes seconds to wake, and a statement may wait for another's lock. */
const TIMEOUTS: Timeouts = { doubtMs: 5000, silenceMs: 60_000 };

export function openPool(connectionString: string, timeouts = TIMEOUTS) {
  const options = {
    ...connectionOptions(connectionString),
    // Or a router forgets the idle line, and the next statement waits on it in vain.
    keepAlive: true,
    keepAliveInitialDelayMillis: 30_000,
  };
  return new Pool(options, timeouts);
}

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
