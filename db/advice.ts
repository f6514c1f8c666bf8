import type { DatabaseError } from 'pg';
import { asOneTransaction } from './connection.ts';

/** Why the tables couldn't be changed, and what whoever looks after them can do about it. */
export async function explain(connectionString: string, error: unknown) {
  // A host name with several addresses fails once for each, under an empty message.
  const refusal = (error instanceof AggregateError ? error.errors[0] : error) as DatabaseError;
  const { code, message } = refusal;
  const detail = refusal.detail ?? (refusal.cause as Error | undefined)?.message;
  if (code === '55P03') return `${message}. Others are busy with the table: run this again in a moment.`;
  if (code === '42501')
    return `${message}. Run this again with the login ${await findOwner(connectionString)}.`;
  return detail ? `${message}\n(${detail})` : message;
}

/** The login that may change the tables or, where there are none, make them. */
const findOwner = (connectionString: string) =>
  asOneTransaction(connectionString, async client => {
    const { rows } = await client.query<{ owner: string }>(
      `select pg_get_userbyid(coalesce(
         (select relowner from pg_class where relname = 'tenants' and relnamespace = current_schema()::regnamespace),
         datdba
       )) as owner
       from pg_database where datname = current_database()`,
    );
    return rows[0]?.owner;
  });
