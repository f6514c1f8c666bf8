import { isRecord, LONGEST_TEXT } from '../../common/input.ts';
import { invalidValue } from './input.ts';
import { codedError } from './reasons.ts';

/** Ten times the students of a large centre, and fewer values than one statement can carry. */
const LONGEST_LIST = 50_000;

/** The fields that hold a record in whatever operation has them. */
const RECORD_FIELDS = ['patch', 'payment'];

/** What is wrong with a request whichever operation it is for. No handler sees one that is refused here. */
export function refusalOf(name: string, value: unknown, takesRecord: boolean) {
  if (name === 'shell.openExternal') return undefined; // never fails: it says in its reply what it didn't open
  return misshapen(value, takesRecord) ?? oversized(value);
}

/** Every field of a text or a number reads as absent, so such a call would succeed and do nothing. */
function misshapen(value: unknown, takesRecord: boolean) {
  const records = isRecord(value) ? RECORD_FIELDS.map(field => value[field]) : takesRecord ? [value] : [];
  return records.every(record => isRecord(record ?? {})) ? undefined : invalidValue('A record was expected');
}

/** Files are as large as the channel lets them be: byte arrays, and a receipt's photo in the place of its address. */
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
  if (field === 'rows') return undefined; // of a sheet: the import checks each cell, and refuses its row alone
  for (const [name, part] of parts) {
    const refusal = oversized(name) ?? oversized(part, name);
    if (refusal) return refusal;
  }
}
