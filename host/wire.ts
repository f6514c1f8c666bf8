/*
 * The format of the messages between window and host is JSON with some additions:
 * - dates and byte arrays become marked texts, and the bytes follow the JSON;
 * - a record that occurs again, such as the group of several rows, is replaced by its number;
 * - a long list of records with the same fields becomes a table with their names once, which halves its size.
 */
const MARK = '\u0001';
const TABLE = `${MARK}t`;
const LONG_LIST = 100;

type Row = Record<string, unknown>;

export function pack(value: unknown): string | Uint8Array<ArrayBuffer> {
  const blobs: Uint8Array[] = [];
  const json = JSON.stringify(mark(value, blobs));
  if (blobs.length === 0) return json;

  const head = new TextEncoder().encode(json);
  const message = new Uint8Array(4 + head.length + blobs.reduce((sum, blob) => sum + blob.length, 0));
  new DataView(message.buffer).setUint32(0, head.length);
  message.set(head, 4);
  let offset = 4 + head.length;
  for (const blob of blobs) {
    message.set(blob, offset);
    offset += blob.length;
  }
  return message;
}

export function unpack(message: string | Uint8Array): unknown {
  if (typeof message === 'string') return unmark(message, new Uint8Array());
  const length = new DataView(message.buffer, message.byteOffset).getUint32(0);
  const json = new TextDecoder().decode(message.subarray(4, 4 + length));
  return unmark(json, message.subarray(4 + length));
}

function mark(root: unknown, blobs: Uint8Array[]): unknown {
  const numbers = new Map<object, number>();
  const walk = (value: unknown): unknown => {
    if (typeof value === 'string') return value.startsWith(MARK) ? `${MARK}s${value}` : value;
    if (typeof value !== 'object' || value === null) return value;
    if (value instanceof Date) return `${MARK}d${value.getTime()}`;
    if (value instanceof Uint8Array) {
      blobs.push(value);
      return `${MARK}b${value.length}`;
    }
    if (Array.isArray(value)) {
      const fields = commonFields(value);
      return fields
        ? [TABLE, fields, ...value.map(row => fields.map(field => walk(row[field])))]
        : value.map(walk);
    }
    if (numbers.has(value)) return `${MARK}r${numbers.get(value)}`;
    refuseUnlessRecord(value);
    const copy: Row = {};
    for (const key in value) copy[key] = walk((value as Row)[key]);
    numbers.set(value, numbers.size);
    return copy;
  };
  return walk(root);
}

/** Undefined unless all records have the same fields. In a table, an undefined value would arrive as null. */
function commonFields(list: unknown[]) {
  if (list.length < LONG_LIST || !list.every(isPlainRecord)) return undefined;
  const fields = Object.keys(list[0] as Row);
  const hasJustThese = (row: Row) =>
    Object.keys(row).length === fields.length && fields.every(field => row[field] !== undefined);
  return list.every(hasJustThese) ? fields : undefined;
}

const isPlainRecord = (value: unknown): value is Row => value?.constructor === Object;

/** A `Map`, `Set` or `ArrayBuffer` would arrive as an empty record. */
function refuseUnlessRecord(value: object) {
  const kind = Object.prototype.toString.call(value);
  if (kind !== '[object Object]')
    throw new TypeError(`The bridge carries plain data only, no ${kind.slice(8, -1)}`);
}

function unmark(json: string, bytes: Uint8Array): unknown {
  const value = JSON.parse(json);
  // Most messages contain no marked text.
  if (!json.includes('\\u0001')) return value;
  const records: unknown[] = [];
  let offset = 0;
  const read = (text: string) => {
    if (!text.startsWith(MARK)) return text;
    if (text[1] === 's') return text.slice(2);
    if (text[1] === 'd') return new Date(Number(text.slice(2)));
    if (text[1] === 'r') return records[Number(text.slice(2))];
    const start = offset;
    offset += Number(text.slice(2));
    return bytes.slice(start, offset);
  };
  const walk = (item: unknown): unknown => {
    if (typeof item === 'string') return read(item);
    if (typeof item !== 'object' || item === null) return item;
    if (Array.isArray(item)) return item[0] === TABLE ? readTable(item[1], item.slice(2)) : item.map(walk);
    const record = item as Row;
    for (const key in record) record[key] = walk(record[key]);
    records.push(record);
    return record;
  };
  const readTable = (fields: string[], rows: unknown[][]) =>
    rows.map(cells => {
      const row: Row = {};
      for (const [index, field] of fields.entries()) row[field] = walk(cells[index]);
      return row;
    });
  return walk(value);
}
