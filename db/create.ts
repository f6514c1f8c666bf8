import { is, SQL, sql } from 'drizzle-orm';
import { toSnakeCase } from 'drizzle-orm/casing';
import { type ForeignKey, getTableConfig, type Index, type PgColumn } from 'drizzle-orm/pg-core';
import { Client, escapeIdentifier as quoted } from 'pg';
import { explain } from './advice.ts';
import { asOneTransaction, connectionOptions } from './connection.ts';
import { dialect } from './handle.ts';
import { createRoles, describeAbsent, findMissingRights } from './roles.ts';
import * as schema from './schema/index.ts';
import { shareCatalogue } from './shared-catalogue.ts';
import { closePublicSchema } from './shared-schema.ts';

const tables = Object.values(schema).map(getTableConfig);

/** Creates the tables, unless the database has some. Returns whether it did. */
export function createSchema(connectionString: string) {
  return asOneTransaction(connectionString, async client => {
    if ((await describe(client)).length) return false;
    await client.query(definition());
    await shareCatalogue(client);
    return true;
  });
}

/** A column, index, foreign key or check, as PostgreSQL writes it. For an index, that is the whole `create index`. */
interface Part {
  table: string;
  definition: string;
}

/** `unknown` is what the database's tables have and the schema doesn't. */
export function compareWithSchema(connectionString: string) {
  return asOneTransaction(connectionString, async client => {
    const present = await describe(client);
    // Creates our tables as temporary ones, to get their definitions as PostgreSQL writes them.
    await client.query(`set local search_path to pg_temp; ${definition()}`);
    const wanted = await describe(client);
    await client.query('rollback');
    const known = new Set(present.map(({ table }) => table));
    const absent = tables.filter(({ name }) => !known.has(name));
    const missing = [
      ...absent.map(({ name }) => ({ table: name, definition: 'the table itself' })),
      ...without(wanted, present).filter(({ table }) => known.has(table)),
    ];
    return { missing, unknown: without(present, wanted) };
  });
}

/**
 * Also adds optional columns and the application's rights, but makes no changes that could disturb the programs that
 * use the database. Returns false if the database refused something.
 */
export async function addMissingTables(connectionString: string, tell = console.log) {
  const client = new Client(connectionOptions(connectionString));
  await client.connect();
  let isDone = true;
  const run = async (title: string, statements: string[]) => {
    if (!statements.length) return;
    tell(title);
    await client.query(statements.join(';')).catch(async error => {
      isDone = false;
      tell(await explain(connectionString, error));
    });
  };
  try {
    // While a change waits for a table, all other statements on that table wait too.
    await client.query(`set lock_timeout = '3s'`);
    const present = await readColumns(client);
    const added = tables.filter(table => !present.has(table.name));
    const rights = await findMissingRights(client);
    // In one step: until a new table has row security, every centre can see its rows.
    await run(`Adding ${added.map(({ name }) => name).join(', ')}`, [
      ...createTables(added),
      ...added.flatMap(({ name }) => rights.inTable(name)),
    ]);
    for (const table of tables) {
      const known = present.get(table.name);
      if (!known) continue;
      for (const column of table.columns.filter(column => isAddition(column, known)))
        await run(`Adding ${table.name}.${toSnakeCase(column.name)}`, [addColumn(table, column)]);
      await run(`Giving the application its rights in ${table.name}`, rights.inTable(table.name));
    }
    if (rights.absent.length) tell(describeAbsent(rights.absent));
    if (rights.confines)
      tell(
        'From now on pg_dump refuses logins that neither own the tables nor have "bypassrls": check the backups.',
      );
    return isDone;
  } finally {
    await client.end();
  }
}

/** Only columns that may be left out: existing rows and other programs have no value for them. */
const isAddition = ({ name, notNull, default: value }: PgColumn, known: string[]) =>
  !known.includes(toSnakeCase(name)) && (!notNull || value !== undefined);

async function readColumns(client: Client) {
  const { rows } = await client.query<{ table: string; columns: string[] }>(
    `select relname as "table", array_agg(attname::text) as columns
     from pg_class join pg_attribute on attrelid = pg_class.oid
     where relnamespace = current_schema()::regnamespace and relkind = 'r' and attnum > 0 and not attisdropped
     group by relname`,
  );
  return new Map(rows.map(({ table, columns }) => [table, columns]));
}

const INDEX = /^CREATE (UNIQUE )?INDEX/;

/** Desks can work with the tables meanwhile. */
export async function buildMissingIndexes(connectionString: string, tell = console.log) {
  const client = new Client(connectionOptions(connectionString));
  await client.connect();
  try {
    const { missing } = await compareWithSchema(connectionString);
    for (const { definition } of missing.filter(part => INDEX.test(part.definition))) {
      tell(definition);
      await client
        .query(definition.replace(INDEX, '$& CONCURRENTLY'))
        .catch(async error => tell(await explain(connectionString, error)));
    }
    await tellUnfinishedIndexes(client, tell);
  } finally {
    await client.end();
  }
}

/**
 * A build that is interrupted or finds duplicates leaves a useless index that slows every save. One that is still being
 * built looks the same, so a person has to decide.
 */
async function tellUnfinishedIndexes(client: Client, tell: typeof console.log) {
  const { rows } = await client.query(
    `select indexrelid::regclass as name from pg_index join pg_class on pg_class.oid = indrelid
     where not indisvalid and relnamespace = current_schema()::regnamespace and relname = any ($1)`,
    [tables.map(table => table.name)],
  );
  if (rows.length) tell('Unfinished indexes. Unless they are being built now, drop them and run this again:');
  for (const { name } of rows) tell(`drop index concurrently ${name};`);
}

function without(parts: Part[], others: Part[]) {
  const known = new Set(others.map(part => JSON.stringify(part)));
  return parts.filter(part => !known.has(JSON.stringify(part)));
}

/** Only our tables. Unfinished indexes count as missing. */
async function describe(client: Client): Promise<Part[]> {
  const { rows } = await client.query(
    `select relname as "table", definition from pg_class, lateral (
       select concat_ws(' ', quote_ident(attname), format_type(atttypid, atttypmod),
         case when attnotnull then 'not null' end, 'default ' || pg_get_expr(adbin, adrelid, true))
       from pg_attribute left join pg_attrdef on adrelid = attrelid and adnum = attnum
       where attrelid = pg_class.oid and attnum > 0 and not attisdropped
       union all
       select pg_get_indexdef(indexrelid, 0, true) from pg_index where indrelid = pg_class.oid and indisvalid
       union all
       select pg_get_constraintdef(pg_constraint.oid, true) from pg_constraint
       where conrelid = pg_class.oid and contype in ('c', 'f')
     ) as parts (definition)
     where relnamespace = current_schema()::regnamespace and relkind = 'r' and relname = any ($1)
     order by 1, 2`,
    [tables.map(table => table.name)],
  );
  return rows;
}

type Table = (typeof tables)[number];

const definition = () =>
  [
    ...createTables(tables),
    ...tables.flatMap(table => table.indexes.map(index => createIndex(table, index))),
  ].join(';\n');

/** Foreign keys come last, since a table can refer to a later one. */
const createTables = (tables: Table[]) => [
  ...tables.map(createTable),
  ...tables.flatMap(({ name, foreignKeys }) =>
    foreignKeys.map(key => `alter table ${quoted(name)} add ${defineForeignKey(key)}`),
  ),
];

function createTable({ name, columns, primaryKeys, uniqueConstraints, checks }: Table) {
  const parts = [
    ...columns.map(defineColumn),
    ...primaryKeys.map(key => `primary key ${columnList(key.columns)}`),
    ...uniqueConstraints.map(key => `constraint ${quoted(key.name ?? '')} unique ${columnList(key.columns)}`),
    ...checks.map(check => `constraint ${quoted(check.name)} check (${literal(check.value)})`),
  ];
  return `create table ${quoted(name)} (${parts.join(', ')})`;
}

/** Adds the foreign key in the same statement, since later runs only look for missing columns. */
function addColumn({ name, foreignKeys }: Table, column: PgColumn) {
  const keys = foreignKeys.filter(key => key.reference().columns.includes(column));
  const parts = [`column ${defineColumn(column)}`, ...keys.map(defineForeignKey)];
  return `alter table ${quoted(name)} ${parts.map(part => `add ${part}`).join(', ')}`;
}

function defineColumn(column: PgColumn) {
  const { default: value } = column;
  return [
    columnName(column),
    column.getSQLType(),
    column.primary && 'primary key',
    column.notNull && 'not null',
    column.isUnique && 'unique',
    value !== undefined && `default ${literal(is(value, SQL) ? value : sql`${sql.param(value, column)}`)}`,
  ]
    .filter(Boolean)
    .join(' ');
}

function createIndex(table: Table, { config }: Index) {
  const keys = config.columns.map(key => (is(key, SQL) ? `(${literal(key)})` : columnName(key as PgColumn)));
  const kind = config.unique ? 'unique index' : 'index';
  const condition = config.where ? `where ${literal(config.where)}` : '';
  return `create ${kind} ${quoted(config.name ?? '')} on ${quoted(table.name)} (${keys.join(', ')}) ${condition}`;
}

function defineForeignKey(key: ForeignKey) {
  const { columns, foreignTable, foreignColumns } = key.reference();
  const target = quoted(getTableConfig(foreignTable).name);
  return `foreign key ${columnList(columns)}
    references ${target} ${columnList(foreignColumns)} on delete ${key.onDelete ?? 'no action'}`;
}

const columnName = (column: Pick<PgColumn, 'name'>) => quoted(toSnakeCase(column.name));
const columnList = (columns: PgColumn[]) => `(${columns.map(columnName).join(', ')})`;
const literal = (expression: SQL) => dialect.sqlToQuery(expression.inlineParams()).sql;

async function bringUpToDate(url: string) {
  /** If a step fails, the next ones still run. */
  const attempt = (step: () => Promise<unknown>) => step().catch(error => fail(url, error));
  await closePublicSchema(url);
  if (await createSchema(url)) {
    console.log('Created the schema.');
    return createRoles(url);
  }
  if (!(await attempt(() => addMissingTables(url)))) process.exitCode = 1;
  await attempt(() => buildMissingIndexes(url));
  await attempt(() => asOneTransaction(url, shareCatalogue));
  const { missing, unknown } = await compareWithSchema(url);
  for (const { table, definition } of missing) console.log(`Missing in ${table}: ${definition}`);
  for (const { table, definition } of unknown) console.log(`Unknown in ${table}: ${definition}`);
  if (missing.length) process.exitCode = 1;
  if (!process.exitCode) console.log('The schema is there already.');
}

async function fail(url: string, error: unknown) {
  process.exitCode = 1;
  console.error(await explain(url, error).catch(() => (error as Error).message));
}

if (import.meta.main) {
  const { DATABASE_URL = '' } = process.env;
  if (DATABASE_URL) await bringUpToDate(DATABASE_URL).catch(error => fail(DATABASE_URL, error));
  else await fail('', new Error('DATABASE_URL is not set'));
}
