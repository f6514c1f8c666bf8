import { readUuid } from '../../common/uuid.ts';
import { codedError } from './reasons.ts';

/* For values that are worked on before they reach a column, which would refuse a wrong one by itself. */

export const invalidValue = (message: string) => codedError('INVALID_VALUE', message);

/** A number counts as its digits, and nothing as the empty text. */
export function asText(value: unknown) {
  if (typeof (value ?? '') !== 'string' && typeof value !== 'number')
    throw invalidValue('A text was expected');
  return String(value ?? '');
}

/** For an id that is compared here, and not by the database. */
export function asId(value: unknown) {
  const id = readUuid(asText(value));
  if (!id) throw invalidValue('An id was expected');
  return id;
}

/** Trimmed; null when it is blank or absent. */
export function optionalText(value: unknown) {
  if (typeof value === 'number') throw invalidValue('A text was expected');
  return asText(value).trim() || null;
}

/** For what an operation sets or replaces: absent, it would pass for "no change" or for "nothing". */
export function assertGiven(fields: Record<string, unknown>) {
  for (const [name, value] of Object.entries(fields)) {
    if (value === undefined || value === null) throw invalidValue(`${name} is required`);
  }
}
