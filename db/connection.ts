import { Client, type ClientConfig, Pool } from 'pg';
import { parseIntoClientConfig } from 'pg-connection-string';

/** Servers of the managed database provider are reached over verified TLS, whatever the string asks for. */
export function connectionOptions(connectionString: string): ClientConfig {
  const options = parseIntoClientConfig(connectionString);
  return isManaged(options.host) ? { ...options, ssl: { rejectUnauthorized: true } } : options;
}

function isManaged(host = '') {
  const domain = process.env.DATABASE_TLS_DOMAIN || 'db.morvelo.example';
  return `.${host}`.toLowerCase().endsWith(`.${domain}`);
}

export function openPool(connectionString: string) {
  const pool = new Pool({ ...connectionOptions(connectionString), max: 5 });
  // Unheard, a connection that drops would end the process: `error` is the pool's voice for the idle
  // ones, and a connection's own for those in use, whose statements fail and tell their callers.
  pool.on('error', error => console.warn('[db] an idle connection was lost:', error.message));
  pool.on('connect', connection => connection.on('error', () => {}));
  pool.query = keepConnection(pool);
  return pool;
}

/** The pool's own way to run a statement closes the connection when the statement is refused. */
const keepConnection = (pool: Pool) =>
  (async (statement: string, values?: unknown[]) => {
    const connection = await pool.connect();
    try {
      return await connection.query(statement, values);
    } finally {
      connection.release();
    }
  }) as Pool['query'];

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
