import { is, SQL, sql } from 'drizzle-orm';
import { toSnakeCase } from 'drizzle-orm/casing';
import { type ForeignKey, getTableConfig, type Index, type PgColumn } from 'drizzle-orm/pg-core';
import { type Client, escapeIdentifier as quoted } from 'pg';
import { asOneTransaction } from './connection.ts';
import { dialect } from './handle.ts';
import * as schema from './schema/index.ts';

const tables = Object.values(schema).map(getTableConfig);

/** Creates every table in an empty database, or none at all. Says whether there was anything to do. */
export function createSchema(connectionString: string) {
  return asOneTransaction(connectionString, async client => {
    await client.query('select pg_advisory_xact_lock(66)'); // two starts at the same moment take turns
    const present = await countTables(client);
    if (present === tables.length) return false;
    if (present > 0) {
      throw new Error(
        `The database has ${present} of the ${tables.length} tables: neither empty nor complete`,
      );
    }
    await client.query(definition());
    return true;
  });
}

async function countTables(client: Client): Promise<number> {
  const { rows } = await client.query(
    `select count(*)::int as present from pg_tables where schemaname = 'public' and tablename = any ($1)`,
    [tables.map(table => table.name)],
  );
  return rows[0].present;
}

type Table = (typeof tables)[number];

/** Foreign keys come last, since tables refer to each other in no particular order. */
const definition = () =>
  [
    ...tables.map(createTable),
    ...tables.flatMap(table => table.indexes.map(index => createIndex(table, index))),
    ...tables.flatMap(table => table.foreignKeys.map(key => addForeignKey(table, key))),
  ].join(';\n');

function createTable({ name, columns, primaryKeys, uniqueConstraints, checks }: Table) {
  const parts = [
    ...columns.map(defineColumn),
    ...primaryKeys.map(key => `primary key ${columnList(key.columns)}`),
    ...uniqueConstraints.map(key => `constraint ${quoted(key.name ?? '')} unique ${columnList(key.columns)}`),
    ...checks.map(check => `constraint ${quoted(check.name)} check (${literal(check.value)})`),
  ];
  return `create table ${quoted(name)} (${parts.join(', ')})`;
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

function addForeignKey(table: Table, key: ForeignKey) {
  const { columns, foreignTable, foreignColumns } = key.reference();
  const target = quoted(getTableConfig(foreignTable).name);
  return `alter table ${quoted(table.name)} add foreign key ${columnList(columns)}
    references ${target} ${columnList(foreignColumns)} on delete ${key.onDelete ?? 'no action'}`;
}

const columnName = (column: Pick<PgColumn, 'name'>) => quoted(toSnakeCase(column.name));
const columnList = (columns: PgColumn[]) => `(${columns.map(columnName).join(', ')})`;
const literal = (expression: SQL) => dialect.sqlToQuery(expression.inlineParams()).sql;

if (import.meta.main) {
  const { DATABASE_URL } = process.env;
  if (!DATABASE_URL) throw new Error('DATABASE_URL is not set');
  console.log((await createSchema(DATABASE_URL)) ? 'Created the schema.' : 'The schema is there already.');
}
