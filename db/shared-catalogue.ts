import { type Client, escapeLiteral } from 'pg';
import { TENANT_LOGIN_PREFIX } from './logins.ts';
import { LEGACY_KEY_MAP, PERMISSION_CATALOG } from './permission-catalog.ts';

const list = (texts: string[]) => texts.map(escapeLiteral).join(', ');

const rows = PERMISSION_CATALOG.map(
  ({ key, category, label, description }) => `(${list([key, category, label, description])})`,
);

/**
 * Fills the table of permissions, which every centre's owner sees and every centre's desks complete at their start.
 * What a centre's login adds there must be one of our keys: it could write to all the others.
 */
const SHARED = `
  insert into permissions (key, category, label, description) values ${rows} on conflict do nothing;
  alter table permissions enable row level security;
  drop policy if exists for_all on permissions;
  create policy for_all on permissions using (true);
  drop policy if exists known_keys on permissions;
  create policy known_keys on permissions as restrictive for insert
    with check (session_user !~ '^${TENANT_LOGIN_PREFIX}' or key in (${list(PERMISSION_CATALOG.map(({ key }) => key))}))`;

export async function shareCatalogue(client: Client) {
  // Every desk that asks for a right would wait behind this one.
  await client.query(`set local lock_timeout = '5s'; ${SHARED}`);
}

/** Rows that are neither ours nor from earlier versions: other programs', or what a centre once put there for all. */
export async function findUnknownPermissions(client: Client) {
  const known = [...PERMISSION_CATALOG.map(({ key }) => key), ...Object.keys(LEGACY_KEY_MAP)];
  const { rows } = await client.query<{ key: string }>('select key from permissions where key <> all ($1)', [
    known,
  ]);
  return rows.map(({ key }) => key);
}
