/**
 * Adds up one numeric field over the rows; without rows it is 0.
 */
export const sumOf = <Field extends string>(rows: readonly Record<Field, number>[], field: Field) =>
  rows.reduce((sum, row) => sum + row[field], 0);
