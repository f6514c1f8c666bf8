import { type Client, escapeLiteral } from 'pg';
import { TENANT_LOGIN_PREFIX } from './logins.ts';
import { PERMISSION_CATALOG } from './permission-catalog.ts';

const list = (texts: string[]) => texts.map(escapeLiteral).join(', ');

const rows = PERMISSION_CATALOG.map(
  ({ key, category, label, description }) => `(${list([key, category, label, description])})`,
);

/**
 * Fills the table of permissions, which all centres share. A centre's own login may only add known keys: the owners of
 * all centres see what it writes there.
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
  // While this waits for the table, the permission checks of all desks wait too.
  await client.query(`set local lock_timeout = '5s'; ${SHARED}`);
}
