import { Client, type ClientConfig } from 'pg';
import { parseIntoClientConfig } from 'pg-connection-string';
import { Pool, type Timeouts } from './pool.ts';

/**
 * PgBouncer before 1.20 can give the answers for a closed window to another one. It refuses logins with `options`, so
 * ours always have some. The setting itself is PostgreSQL's default.
 */
const KEEPS_OUT_OLD_POOLERS = '-c standard_conforming_strings=on';

/** The managed database provider is always reached over verified TLS, whatever the connection string says. */
export function connectionOptions(connectionString: string): ClientConfig {
  const given = parseIntoClientConfig(connectionString);
  const options = { ...given, options: [given.options, KEEPS_OUT_OLD_POOLERS].filter(Boolean).join(' ') };
  return isManaged(options.host) ? { ...options, ssl: { rejectUnauthorized: true } } : options;
}

function isManaged(host = '') {
  const domain = process.env.DATABASE_TLS_DOMAIN || 'db.morvelo.example';
  return `.${host}`.toLowerCase().endsWith(`.${domain}`);
}

/** A sleeping database takes seconds to wake, and a statement may have to wait for a lock. */
const TIMEOUTS: Timeouts = { doubtMs: 5000, silenceMs: 60_000 };

export function openPool(connectionString: string, timeouts = TIMEOUTS) {
  const options = {
    ...connectionOptions(connectionString),
    // Otherwise routers drop an idle connection unnoticed, and the next statement gets no answer.
    keepAlive: true,
    keepAliveInitialDelayMillis: 30_000,
  };
  return new Pool(options, timeouts);
}

/** Opens a connection of its own for `work`. */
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
