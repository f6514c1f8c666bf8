/*
 * Starts the local database and the outside services that the host talks to, and fills an empty
 * database with the sample. `startServices` builds on `startDatabase`: the database comes first
 * because the control service and the sample's settings need its address. An existing database is
 * kept if its tables match the schema; otherwise the process ends with advice.
 */
import { join, relative } from 'node:path';
import { and, eq, sql } from 'drizzle-orm';
import { schema } from '../db/client.ts';
import { asOneTransaction, openPool } from '../db/connection.ts';
import { compareWithSchema, createSchema } from '../db/create.ts';
import { Handle } from '../db/handle.ts';
import { createRoles } from '../db/roles.ts';
import { DATA } from './machine/data.ts';
import { startPostgres } from './machine/postgres.ts';
import type { Size } from './sample/context.ts';
import { ALPHA, createSample } from './sample/index.ts';
import { startControlService } from './stand-ins/control.ts';
import type { Fault } from './stand-ins/faults.ts';
import { startStandIns } from './stand-ins/index.ts';

interface DatabaseOptions {
  /** Deletes everything first. */
  anew?: boolean;
  /**
   * Has an effect only when the sample is created, that is, when the database holds no tenants.
   */
  size?: Size;
}

/** An empty database gets the sample centres. */
export async function startDatabase(data: string, { anew, size }: DatabaseOptions = {}) {
  const server = await startPostgres({ dataDir: join(data, 'postgres') });
  // Must come before `createSchema`, which then finds an empty schema to fill.
  if (anew) await asOneTransaction(server.url, client => client.query(EMPTIED));
  if (!(await createSchema(server.url))) await assertOurTables(server, data);
  const pool = openPool(server.url);
  const db = new Handle(pool);
  // Counts tenants instead of relying on `createSchema`, so a start that failed before the sample
  // was complete is made up for by the next one.
  if ((await db.$count(schema.tenants)) === 0) {
    await createRoles(server.url);
    // One transaction, so a failure leaves no half-filled sample that the count above would take
    // for a full one.
    await db.transaction(transaction => createSample(transaction, size));
    // Gives the query planner statistics for the many rows just inserted.
    await pool.query('analyze');
  }
  // Closes only these connections. The server keeps running, and the caller must stop it.
  await pool.end();
  return server;
}

/**
 * A schema created by hand grants nothing to other roles, so usage has to be given back.
 */
const EMPTIED = 'drop schema public cascade; create schema public; grant usage on schema public to public';

/** With another version's tables the application would start, but fail later. */
async function assertOurTables({ url, stop }: Awaited<ReturnType<typeof startPostgres>>, data: string) {
  const { missing, unknown } = await compareWithSchema(url);
  // Missing indexes don't matter.
  const others = [...missing, ...unknown].filter(({ definition }) => !definition.startsWith('CREATE INDEX'));
  // A set, because one table can differ in several definitions but should be named once.
  const tables = new Set(others.map(({ table }) => table));
  if (!tables.size) return;
  const folder = relative('', data);
  console.error(`
The database in ${folder} has the tables of another version: ${[...tables].join(', ')}.
This makes them anew, with a new sample in place of all that it holds:

  npm run seed${data === DATA ? '' : ` -- --data ${folder}`}`);
  // `process.exit` doesn't wait for anything, so the server has to be stopped before it.
  await stop();
  process.exit(1);
}

/** Starts the database and the outside services. Returns the host's settings for them. */
export async function startServices(data: string, fault?: Fault) {
  const database = await startDatabase(data);
  const standIns = await startStandIns({ folder: data, fault, print: text => console.log(`\n${text}`) });
  const { storage, mail } = standIns.services;
  await pointSampleAt(standIns, database.url);
  const control = await startControlService({
    databaseUrl: database.url,
    storage,
    mailUrl: mail.url,
    ownLogins: true,
    secret: new URL(database.url).password,
  });
  return {
    settings: { ...standIns.settings, CONTROL_SERVICE_URL: control.url },
    // In reverse order of the start: the control service still has connections to the database.
    async stop() {
      await control.stop();
      standIns.stop();
      await database.stop();
    },
  };
}

/** The mail server's port changes at every start. Other settings that the developer has changed are kept. */
async function pointSampleAt(standIns: Awaited<ReturnType<typeof startStandIns>>, databaseUrl: string) {
  const pool = openPool(databaseUrl);
  const db = new Handle(pool);
  const { tenantId, value } = schema.centerSettings;
  const { smtpHost, smtpUsername, smtpPort } = standIns.services.mail.records.default;
  await standIns.pointCentre(db, ALPHA, { keepChosen: true });
  // `@>` picks the settings that still name the local mail server, and `||` replaces just the port
  // in them. A centre with another host or username keeps its own port.
  await db
    .update(schema.centerSettings)
    .set({ value: sql`${value} || ${JSON.stringify({ smtpPort })}` })
    .where(and(eq(tenantId, ALPHA), sql`${value} @> ${JSON.stringify({ smtpHost, smtpUsername })}`));
  await pool.end();
}
