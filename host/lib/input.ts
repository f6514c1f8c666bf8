import { readUuid } from '../../common/uuid.ts';
import { codedError } from './reasons.ts';

/* Checks for values that the code works with. What goes straight into a column is checked by the database. */

export const invalidValue = (message: string) => codedError('INVALID_VALUE', message);

/** Accepts numbers too. A missing value becomes the empty text. */
export function asText(value: unknown) {
  if (typeof (value ?? '') !== 'string' && typeof value !== 'number')
    throw invalidValue('A text was expected');
  return String(value ?? '');
}

/** For ids that are compared in the code, not in a query. */
export function asId(value: unknown) {
  const id = readUuid(asText(value));
  if (!id) throw invalidValue('An id was expected');
  return id;
}

/** Trimmed; null if it is blank or missing. */
export function optionalText(value: unknown) {
  if (typeof value === 'number') throw invalidValue('A text was expected');
  return asText(value).trim() || null;
}

/** For fields that an operation sets: a missing one would be taken for "no change" or for "empty". */
export function assertGiven(fields: Record<string, unknown>) {
  for (const [name, value] of Object.entries(fields)) {
    if (value === undefined || value === null) throw invalidValue(`${name} is required`);
  }
}
