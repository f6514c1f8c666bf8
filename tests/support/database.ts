import { openPool } from '../../db/connection.ts';
import { Handle } from '../../db/handle.ts';
import { copyTemplate } from './template.ts';

export type TestDatabase = Awaited<ReturnType<typeof startDatabase>>;

/** For tests without a host. The database has the tables, the logins and the two centres. */
export async function startDatabase() {
  const { url, drop } = await copyTemplate(process.env.TEST_POSTGRES_URL ?? '');
  const pool = openPool(url);
  return {
    url,
    db: new Handle(pool),
    async stop() {
      await pool.end();
      await drop();
    },
  };
}
