import type { DatabaseError } from 'pg';
import { asOneTransaction } from './connection.ts';

/** The message for an error of `npm run db:create`, with what to do about it. */
export async function explain(connectionString: string, error: unknown) {
  // If a host name has several addresses, there is one error for each, inside one without a message.
  const refusal = (error instanceof AggregateError ? error.errors[0] : error) as DatabaseError;
  const { code, message } = refusal;
  const detail = refusal.detail ?? (refusal.cause as Error | undefined)?.message;
  if (code === '55P03') return `${message}. Others are busy with the table: run this again in a moment.`;
  if (code === '42501')
    return `${message}. Run this again with the login ${await findOwner(connectionString)}.`;
  return detail ? `${message}\n(${detail})` : message;
}

/** The owner of the tables or, if there are none, of the database. */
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
