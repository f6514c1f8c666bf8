import { parseArgs } from 'node:util';
import { sql } from 'drizzle-orm';
import { schema } from '../db/client.ts';
import { openPool } from '../db/connection.ts';
import { Handle } from '../db/handle.ts';
import { inTurn } from './machine/data.ts';
import { createSample } from './sample/index.ts';
import { startDatabase } from './services.ts';

/** `npm run seed` puts a new sample in place of all that this machine's database holds; `-- --large` a large one. */
const { values } = parseArgs({ options: { large: { type: 'boolean' } } });

const database = await inTurn(startDatabase);
const pool = openPool(database.url);
await new Handle(pool).transaction(async db => {
  await db.execute(sql`truncate ${sql.join(Object.values(schema), sql`, `)}`);
  await createSample(db, values.large ? 'large' : 'ordinary');
});
await pool.query('analyze');
await pool.end();
await database.stop();
console.log('The sample centre is new. If the application is open, start it again.');
