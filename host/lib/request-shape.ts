import { isRecord, LONGEST_TEXT } from '../../common/input.ts';
import { invalidValue } from './input.ts';
import { codedError } from './reasons.ts';

/** Ten times the students of a large centre, and fewer than the values that one SQL statement can have. */
const LONGEST_LIST = 50_000;

/** Fields that are records in every operation that has them. */
const RECORD_FIELDS = ['patch', 'payment'];

/** Checks a request before its handler gets it, by rules that hold for all operations. */
export function refusalOf(name: string, value: unknown, takesRecord: boolean) {
  if (name === 'shell.openExternal') return undefined; // never fails: its reply says what is wrong
  return misshapen(value, takesRecord) ?? oversized(value);
}

/** A text or a number has none of a record's fields, so the call would succeed and do nothing. */
function misshapen(value: unknown, takesRecord: boolean) {
  const records = isRecord(value) ? RECORD_FIELDS.map(field => value[field]) : takesRecord ? [value] : [];
  return records.every(record => isRecord(record ?? {})) ? undefined : invalidValue('A record was expected');
}

/** Files may be longer: they come as byte arrays, and a receipt's photo as a `data:` URL. */
function oversized(value: unknown, field = ''): Error | undefined {
  if (typeof value === 'string') {
    if (value.length <= LONGEST_TEXT || (/url$/i.test(field) && value.startsWith('data:'))) return undefined;
    return codedError('TEXT_TOO_LONG', `A text is longer than ${LONGEST_TEXT} characters`);
  }
  if (typeof value !== 'object' || value === null || value instanceof Uint8Array) return undefined;
  const parts = Object.entries(value);
  if (parts.length > LONGEST_LIST) {
    return codedError('LIST_TOO_LONG', `A list has more than ${LONGEST_LIST} entries`, {
      most: LONGEST_LIST,
    });
  }
  if (field === 'rows') return undefined; // the import checks each cell itself, and refuses only that row
  for (const [name, part] of parts) {
    const refusal = oversized(name) ?? oversized(part, name);
    if (refusal) return refusal;
  }
}
