import type { Client } from 'pg';
import { asOneTransaction } from './connection.ts';
import { SHARED_LOGIN, TENANT_LOGIN_PREFIX, TENANT_ROLE } from './logins.ts';

/**
 * In a database that began before PostgreSQL 15 every login may create functions and operators in `public`, where
 * they run as whoever calls them: another centre, or the maker. An upgrade of the server keeps that right. This
 * takes it away, with all that centres have put there.
 */
export async function closePublicSchema(connectionString: string) {
  // The first must hold before the second looks, or more could come behind its back.
  await asOneTransaction(connectionString, revokeCreation);
  await asOneTransaction(connectionString, dropPlanted);
}

/** The logins that desks work with. The shared one can be the maker's own too: then the tables are its. */
const DESKS = `select oid from pg_roles
  where rolname = '${TENANT_ROLE}' or rolname ^@ '${TENANT_LOGIN_PREFIX}' or rolname = '${SHARED_LOGIN}'
    and not exists (select from pg_class where relname = 'tenants' and relowner = pg_roles.oid)`;

/** Even a built-in function's call can reach a planted one, if that one fits its arguments better. */
const AMONG_BUILT_INS = 'set local search_path = pg_catalog';

async function revokeCreation(client: Client) {
  await client.query(AMONG_BUILT_INS);
  const isOpen = async () => {
    const { rows } = await client.query(
      `select has_schema_privilege('public', 'public', 'create') as "isOpen"`,
    );
    return rows[0].isOpen;
  };
  if (!(await isOpen())) return;
  await client.query('revoke create on schema public from public');
  // Who may not revoke it is merely warned.
  if (await isOpen())
    throw new Error(
      'Every login may create functions in the schema "public", and this one can\'t change that: use the login that owns the schema',
    );
}

async function dropPlanted(client: Client) {
  await client.query(AMONG_BUILT_INS);
  const { rows } = await client.query(`
    select type, identity from pg_shdepend, pg_identify_object(classid, objid, 0)
    where dbid = (select oid from pg_database where datname = current_database())
      and refclassid = 'pg_authid'::regclass and deptype = 'o' and schema = 'public'
      and refobjid in (${DESKS})`);
  for (const { type, identity } of rows) {
    const kind = KINDS[type] ?? type;
    await client.query(`drop ${kind} if exists ${identity} cascade`).catch(error => {
      throw new Error(
        `A centre has put the ${type} ${identity} into the database, and this login can't drop it`,
        {
          cause: error,
        },
      );
    });
  }
}

/** Where a statement names a kind of object otherwise than the catalogue. */
const KINDS: Record<string, string> = { 'composite type': 'type', 'statistics object': 'statistics' };
