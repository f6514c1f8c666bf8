import { getTableName } from 'drizzle-orm';
import { schema } from '../../db/client.ts';
import type { Ground } from '../support/ground.ts';

/** A committed change of a row. */
export interface Change {
  table: string;
  kind: 'INSERT' | 'UPDATE' | 'DELETE';
  id: string | null;
  /** The row before and after the change, as JSON. */
  row: string;
}

/** The host retries these writes after two seconds: they would cut the connection during a later call. */
const NEVER_CUT: unknown[] = [schema.emailLog];

/** Sessions and permissions are set by the tests, and must stay between calls. */
const UNWATCHED: unknown[] = [schema.session, schema.userPermissions];

const JOURNAL = `
  create schema journal;
  create table journal.changes ("table" text, kind text, id text, "row" text);
  create sequence journal.statements_left as int minvalue -1000000 maxvalue 1000000 increment -1;

  create function journal.note() returns trigger language plpgsql security definer as $$ begin
    insert into journal.changes
      values (tg_table_name, tg_op, to_json(coalesce(new, old)) ->> 'id', concat(to_json(old), to_json(new)));
    return null;
  end $$;

  -- A sequence counts on when its transaction is lost. The stand-ins write as the owner, and are spared.
  create function journal.count_down() returns trigger language plpgsql security definer as $$ begin
    if session_user <> current_user and nextval('journal.statements_left') < 0 then
      perform pg_terminate_backend(pg_backend_pid()), pg_sleep(30);
    end if;
    return null;
  end $$;

  -- As a replica it sets off neither foreign keys nor the triggers above.
  create function journal.undo() returns setof journal.changes language plpgsql
  set session_replication_role = replica as $$
  declare changed text;
  begin
    for changed in select distinct "table" from journal.changes loop
      execute format('delete from %1$I; insert into %1$I table journal.%1$I', changed);
    end loop;
    return query delete from journal.changes returning *;
  end $$;`;

const watch = (table: string) => `
  create table journal."${table}" as table "${table}";
  create trigger note after insert or update or delete on "${table}"
    for each row execute function journal.note();`;

const cut = (table: string) => `
  create trigger count_down before insert or update or delete on "${table}"
    execute function journal.count_down();`;

/** Records every change in the database, so that it can be undone: thousands of calls each begin with the same rows. */
export async function startJournal({ query }: Ground['database']) {
  const tables = Object.values(schema).filter(table => !UNWATCHED.includes(table));
  const cuttable = tables.filter(table => !NEVER_CUT.includes(table));
  await query(
    [
      JOURNAL,
      ...tables.map(table => watch(getTableName(table))),
      ...cuttable.map(table => cut(getTableName(table))),
    ].join(''),
  );

  return {
    read: () => query<Change>('table journal.changes'),
    /** Undoes all changes, and returns them. */
    undo: () => query<Change>('select * from journal.undo()'),
    /** After this many writing statements, each further one breaks the host's connection. */
    cutAfter: (statements: number) => query(`select setval('journal.statements_left', $1)`, [statements]),
    /** Ends `cutAfter`, and returns whether a connection was broken. */
    async mend(): Promise<boolean> {
      const [{ wasCut }] = await query(`select last_value < 0 as "wasCut" from journal.statements_left`);
      await query(`select setval('journal.statements_left', 1000000)`);
      return wasCut;
    },
  };
}

/** Logs and notifications, which are written after the change, so that their failure can't undo it. */
const TRAILS = ['activity_log', 'email_log', 'meeting_url_history', 'notifications'];

/** What happened to each row, without the logs: `UPDATE products`. A new row stays an `INSERT` if it changes later. */
export function workIn(changes: Change[]) {
  const work = changes.filter(({ table, kind }) => !(kind === 'INSERT' && TRAILS.includes(table)));
  const byRow = Map.groupBy(work, ({ id, row }) => id ?? row);
  return Array.from(
    byRow.values(),
    steps => steps.map(({ kind, table }) => `${kind} ${table}`).sort()[0],
  ).sort();
}
