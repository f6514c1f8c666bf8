import { setTimeout as sleep } from 'node:timers/promises';
import { Client } from 'pg';
import { connectionOptions } from './connection.ts';
import { SHARED_LOGIN, TENANT_LOGIN_PREFIX, TENANT_ROLE } from './logins.ts';

/**
 * In databases from before PostgreSQL 15, every login can create functions and operators in `public`. If another centre
 * calls such a function by mistake, it runs with that centre's rights. This revokes the right to create them, and
 * deletes what centres have created.
 */
export async function closePublicSchema(connectionString: string) {
  const client = new Client(connectionOptions(connectionString));
  await client.connect();
  try {
    // Otherwise a call of a built-in function here could run a centre's function of the same name.
    await client.query('set search_path = pg_catalog');
    if (await isOpen(client)) await client.query('revoke create on schema public from public');
    // Without the right to revoke, there is only a warning.
    if (await isOpen(client))
      throw new Error(
        'Every login may create functions in the schema "public", and this one can\'t change that: use the login that owns the schema',
      );
    await waitForTransactions(client);
    await dropPlanted(client);
    await assertNothingDoubtful(client);
  } finally {
    await client.end();
  }
}

async function isOpen(client: Client) {
  const { rows } = await client.query(
    `select has_schema_privilege('public', 'public', 'create') as "isOpen"`,
  );
  return rows[0].isOpen;
}

const CENTRES = `select oid from pg_roles where rolname = '${TENANT_ROLE}' or rolname ^@ '${TENANT_LOGIN_PREFIX}'`;

/** No row if the shared login owns the tables: the functions that it owns are then the application's. */
const SHARED = `select oid from pg_roles where rolname = '${SHARED_LOGIN}' and not exists (
  select from pg_class
  where relname = 'tenants' and relnamespace = 'public'::regnamespace and relowner = pg_roles.oid)`;

/** No import takes longer. */
const LONGEST_SAVE_MS = 60_000;

/** What an open transaction has created can't be seen yet, so it would be missed below. */
async function waitForTransactions(client: Client) {
  const { rows } = await client.query(`
    select virtualtransaction as id, pid, usename from pg_locks join pg_stat_activity using (pid)
    where locktype = 'transactionid' and granted and datname = current_database() and usesysid in (${CENTRES} union ${SHARED})`);
  const until = performance.now() + LONGEST_SAVE_MS;
  for (const { id, pid, usename } of rows) {
    while ((await client.query('select from pg_locks where virtualtransaction = $1', [id])).rowCount) {
      if (performance.now() > until)
        throw new Error(`${usename} keeps a transaction open: end its process ${pid}, and start again`);
      await sleep(100);
    }
  }
}

/** In separate transactions, since the server can't lock thousands of objects in one. */
async function dropPlanted(client: Client) {
  for (const { type, identity } of await findObjectsOf(client, CENTRES)) {
    try {
      await client.query(`drop ${KINDS[type] ?? type} if exists ${identity} cascade`);
    } catch (cause) {
      const what = `the ${type} ${identity}`;
      throw new Error(`A centre has put ${what} into the database, and this login can't drop it`, { cause });
    }
  }
}

/**
 * Functions of the shared login can belong to the web applications, or come from a desk, since all desks know the
 * password. So a person has to decide.
 */
async function assertNothingDoubtful(client: Client) {
  const callable = (await findObjectsOf(client, SHARED)).filter(({ type }) => CALLABLE.includes(type));
  if (!callable.length) return;
  const list = callable.map(({ type, identity }) => `${type} ${identity}`).join(', ');
  throw new Error(
    `Desks could have put this into the database, as it belongs to their login ${SHARED_LOGIN}: ${list}. Drop what you don't know, give the rest to the login that owns the tables, and start again`,
  );
}

const CALLABLE = ['function', 'procedure', 'aggregate', 'operator'];

async function findObjectsOf(client: Client, logins: string) {
  const { rows } = await client.query<{ type: string; identity: string }>(`
    select type, identity from pg_shdepend, pg_identify_object(classid, objid, 0)
    where dbid = (select oid from pg_database where datname = current_database())
      and refclassid = 'pg_authid'::regclass and deptype = 'o' and schema = 'public'
      and refobjid in (${logins})`);
  return rows;
}

/** For `drop`, these types have another name than in the catalogue. */
const KINDS: Record<string, string> = { 'composite type': 'type', 'statistics object': 'statistics' };
