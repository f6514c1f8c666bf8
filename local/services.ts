import { join } from 'node:path';
import { schema } from '../db/client.ts';
import { openPool } from '../db/connection.ts';
import { createSchema } from '../db/create.ts';
import { Handle } from '../db/handle.ts';
import { createRoles } from '../db/roles.ts';
import { DATA } from './machine/data.ts';
import { startPostgres } from './machine/postgres.ts';
import { createSample } from './sample/index.ts';
import { startControlService } from './stand-ins/control.ts';
import { startMail } from './stand-ins/mail.ts';
import { startStorage } from './stand-ins/storage.ts';

/** The shared database of this machine, filled with the sample centres the first time. */
export async function startDatabase(data = DATA) {
  const server = await startPostgres({ dataDir: join(data, 'postgres') });
  await createSchema(server.url);
  const pool = openPool(server.url);
  const db = new Handle(pool);
  if ((await db.$count(schema.tenants)) === 0) {
    await createRoles(server.url);
    await db.transaction(createSample);
  }
  await pool.end();
  return server;
}

/** Everything that the application finds outside of itself, with the settings that lead it there. */
export async function startServices(data: string) {
  const database = await startDatabase(data);
  const storage = await startStorage(join(data, 'storage'));
  const mail = await startMail(({ to, subject, text }) =>
    console.log(`\nMail to ${to}: ${subject}\n${text}`),
  );
  const control = await startControlService({
    databaseUrl: database.url,
    storage,
    mailUrl: mail.url,
    ownLogins: true,
    secret: new URL(database.url).password,
  });
  return {
    settings: { CONTROL_SERVICE_URL: control.url, R2_PUBLIC_URL: storage.url },
    async stop() {
      await control.stop();
      storage.stop();
      mail.stop();
      await database.stop();
    },
  };
}
