import { type CellObject, read, utils, writeFile } from '@e965/xlsx';

/* The only file that loads the spreadsheet library, which is large: import it when it is needed. */

interface SheetLine {
  /** As the spreadsheet program shows it, blank rows counted. */
  rowNum: number;
  cells: string[];
}

/** The rows of a file's first sheet that hold anything; null when it has no sheet. */
export function readFirstSheet(bytes: Uint8Array): SheetLine[] | null {
  const book = isWorkbook(bytes) ? read(bytes, { dense: true }) : readText(decodeText(bytes));
  const sheet = book.Sheets[book.SheetNames[0] ?? ''];
  if (!sheet) return null;
  return (sheet['!data'] ?? []).flatMap((row, index) => {
    const cells = Array.from(row ?? [], cell => shownText(cell).replace(DIRECTION_MARKS, '').trim());
    return cells.some(Boolean) ? [{ rowNum: index + 1, cells }] : [];
  });
}

/** Invisible, and pasted along with every phone number that is copied from a chat. */
const DIRECTION_MARKS = /[\u200E\u200F\u202A-\u202E\u2066-\u2069]/g;

/** An .xlsx is a zip archive, an .xls a compound file. */
const isWorkbook = (bytes: Uint8Array) =>
  [
    [0x50, 0x4b, 0x03, 0x04],
    [0xd0, 0xcf, 0x11, 0xe0],
  ].some(signature => signature.every((byte, i) => bytes[i] === byte));

function readText(text: string) {
  // The library would take the commonest sign of the whole text: the semicolons between a subject's teachers, say.
  const [headers = ''] = /\S.*/.exec(text) ?? [];
  const separator = ['\t', ';', ',', '|'].reduce((best, sign) =>
    headers.split(sign).length > headers.split(best).length ? sign : best,
  );
  // `raw`: 0100… and +20… stay as they are written.
  return read(text, { type: 'string', dense: true, raw: true, FS: separator });
}

const ENCODING_BY_MARK: Record<string, string> = { '255,254': 'utf-16le', '254,255': 'utf-16be' };

/** UTF-8 with or without its mark, UTF-16 with it, or what Excel writes on an Arabic Windows. */
function decodeText(bytes: Uint8Array) {
  let text: string;
  try {
    const encoding = ENCODING_BY_MARK[bytes.subarray(0, 2).join()] ?? 'utf-8';
    text = new TextDecoder(encoding, { fatal: true }).decode(bytes);
  } catch {
    text = new TextDecoder('windows-1256').decode(bytes);
  }
  // The library would make rows of anything.
  if (text.includes('\0') || text.startsWith('%PDF')) throw new Error('Not a spreadsheet');
  return text;
}

function shownText(cell: CellObject | undefined) {
  if (!cell) return '';
  const shown = utils.format_cell(cell);
  // A phone with its country code is shown as 2.01001E+11.
  return cell.t === 'n' && /E\+\d+$/.test(shown) ? String(cell.v) : shown;
}

export function saveWorkbook(fileName: string, sheets: Record<string, string[][]>, rightToLeft: boolean) {
  const book = utils.book_new();
  book.Workbook = { Views: [{ RTL: rightToLeft }] };
  for (const [name, rows] of Object.entries(sheets)) {
    const widths = rows[0]?.map(() => ({ wch: 24 }));
    utils.book_append_sheet(book, { ...utils.aoa_to_sheet(rows), '!cols': widths }, name);
  }
  writeFile(book, fileName);
}
