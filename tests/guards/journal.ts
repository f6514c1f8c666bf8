import { getTableName } from 'drizzle-orm';
import { schema } from '../../db/client.ts';
import type { Ground } from '../support/ground.ts';

/** One row that was written and committed. */
export interface Change {
  table: string;
  kind: 'INSERT' | 'UPDATE' | 'DELETE';
  id: string | null;
  /** As it was and as it is, in JSON. */
  row: string;
}

/** Written again two seconds after a cut, its rows would fall into a later call's, and break the line of that one. */
const NEVER_CUT: unknown[] = [schema.emailLog];

/** Who is signed in, and with which permissions, is the tests' own setting and outlasts a call. */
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

/** From now on the database notes every change, so that thousands of calls can each begin with the same rows. */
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
    /** Puts the rows back, and answers what had changed. */
    undo: () => query<Change>('select * from journal.undo()'),
    /** After so many writing statements, the host loses its connection at each further one. */
    cutAfter: (statements: number) => query(`select setval('journal.statements_left', $1)`, [statements]),
    /** Ends that, and answers whether it had come to a cut. */
    async mend(): Promise<boolean> {
      const [{ wasCut }] = await query(`select last_value < 0 as "wasCut" from journal.statements_left`);
      await query(`select setval('journal.statements_left', 1000000)`);
      return wasCut;
    },
  };
}

/** They tell of the work, and are written after it so that they can never undo it. */
const TRAILS = ['activity_log', 'email_log', 'meeting_url_history', 'notifications'];

/** What became of each row, without the trails: `UPDATE products`. A new row counts as new, even if changed since. */
export function workIn(changes: Change[]) {
  const work = changes.filter(({ table, kind }) => !(kind === 'INSERT' && TRAILS.includes(table)));
  const byRow = Map.groupBy(work, ({ id, row }) => id ?? row);
  return Array.from(
    byRow.values(),
    steps => steps.map(({ kind, table }) => `${kind} ${table}`).sort()[0],
  ).sort();
}
