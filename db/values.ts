import { getTableColumns } from 'drizzle-orm';
import type { PgColumn, PgTable } from 'drizzle-orm/pg-core';

/*
 * The driver and the database take nearly anything: 7, true and a list all become texts, an absent id looks for
 * null, "NaN" is an amount. So each column looks at the value that it is given, to be stored or to be compared with.
 */

/** Names the column and never the value, which may be a student's. */
class ValueError extends Error {
  readonly code: 'INVALID_VALUE' | 'NUMBER_TOO_LARGE';
  constructor(place: string, code: ValueError['code'] = 'INVALID_VALUE') {
    super(`A value was refused (${place})`);
    this.code = code;
  }
}

/** Decimals have no bound in the tables. Up to here a number still holds every piastre. */
const LARGEST_AMOUNT = 1e12;

function fits({ columnType, dataType, enumValues }: PgColumn, value: unknown) {
  if (enumValues) return enumValues.includes(value as string);
  if (columnType === 'PgNumeric')
    return ['string', 'number'].includes(typeof value) && !Number.isNaN(Number(value));
  if (dataType === 'date') return value instanceof Date && !Number.isNaN(value.getTime());
  return typeof value === (dataType === 'json' ? 'object' : dataType);
}

function faultOf(column: PgColumn, value: unknown) {
  if (!fits(column, value)) return new ValueError(column.name);
  if (column.columnType === 'PgNumeric' && Math.abs(Number(value)) >= LARGEST_AMOUNT) {
    return new ValueError(column.name, 'NUMBER_TOO_LARGE');
  }
}

/**
 * From now on a column puts its refusal in the place of a value that doesn't fit. Thrown at once, while the
 * statement is built, it would pass by the statement's `catch` and leave those sent with it unheard.
 */
export function guardColumns(tables: PgTable[]) {
  for (const column of tables.flatMap(table => Object.values(getTableColumns(table)))) {
    const encode = column.mapToDriverValue.bind(column);
    column.mapToDriverValue = value => faultOf(column, value) ?? encode(value);
  }
}

/** Of a statement's values, also of those that no column has seen. */
export function assertAcceptable(values: unknown[]) {
  for (const value of values) {
    if (value instanceof ValueError) throw value;
    // What is meant for a JSON column is a text by now. The driver would send any other record as its JSON too.
    if (value instanceof Object && Object.getPrototypeOf(value) === Object.prototype) {
      throw new ValueError('a record in place of a text');
    }
  }
}
