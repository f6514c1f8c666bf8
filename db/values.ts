import { getTableColumns } from 'drizzle-orm';
import type { PgColumn, PgTable } from 'drizzle-orm/pg-core';

/*
 * The driver and the database accept nearly anything: 7, true and a list become texts, a missing id becomes null, and
 * "NaN" is an amount. So each column checks the values that are stored in it or compared with it.
 */

/** Contains the column's name but not the value, which may be personal data. */
class ValueError extends Error {
  readonly code: 'INVALID_VALUE' | 'NUMBER_TOO_LARGE';
  constructor(place: string, code: ValueError['code'] = 'INVALID_VALUE') {
    super(`A value was refused (${place})`);
    this.code = code;
  }
}

/** The tables don't limit decimals. Up to this amount, JavaScript's numbers are exact to the piastre. */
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
 * Makes the columns check their values. The error takes the place of the wrong value, and `assertAcceptable` throws it:
 * thrown here, while the statement is built, it would bypass the statement's `catch`.
 */
export function guardColumns(tables: PgTable[]) {
  for (const column of tables.flatMap(table => Object.values(getTableColumns(table)))) {
    const encode = column.mapToDriverValue.bind(column);
    column.mapToDriverValue = value => faultOf(column, value) ?? encode(value);
  }
}

/** Throws if one of a statement's parameters is wrong, even if it belongs to no column. */
export function assertAcceptable(values: unknown[]) {
  for (const value of values) {
    if (value instanceof ValueError) throw value;
    // Values of JSON columns are texts by now. The driver would turn a record for any other column into JSON, too.
    if (value instanceof Object && Object.getPrototypeOf(value) === Object.prototype) {
      throw new ValueError('a record in place of a text');
    }
  }
}
