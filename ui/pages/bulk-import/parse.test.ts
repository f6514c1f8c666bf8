import { type BookType, utils, write } from '@e965/xlsx';
import { expect, test } from 'vitest';
import { groupsImportConfig, studentsImportConfig, teachersImportConfig } from './configs.ts';
import { parseImportFile } from './parse.ts';

const parse = (content: BlobPart, config = studentsImportConfig) =>
  parseImportFile(new Blob([content]), config, 'en');

const SHEET = [
  ['الاسم بالكامل', ' PHONE ', 'Parent phone', 'Note'],
  ['علي', 1001234567, 201227654321, 'x'],
  [],
  ['منى', '01112345678', '+201227654321'],
];
const CSV = SHEET.map(row => row.join()).join('\r\n');
const workbook = (bookType: BookType) =>
  write(utils.book_new(utils.aoa_to_sheet(SHEET)), { bookType, type: 'array' });

function inWindowsArabic(text: string) {
  const letters = new TextDecoder('windows-1256').decode(Uint8Array.from(Array(256).keys()));
  return Uint8Array.from(text, letter => letters.indexOf(letter));
}

test.for<[string, BlobPart]>([
  ['.xlsx', workbook('xlsx')],
  ['.xls', workbook('biff8')],
  ['CSV in UTF-8', CSV],
  ['CSV with a byte-order mark and semicolons', `\uFEFF${CSV.replaceAll(',', ';')}`],
  ['CSV of an Arabic Windows', inWindowsArabic(CSV)],
  ["Excel's Unicode text", Buffer.from(`\uFEFF${CSV.replaceAll(',', '\t')}`, 'utf16le')],
  ['CSV in big-endian UTF-16', Buffer.from(`\uFEFF${CSV}`, 'utf16le').swap16()],
])('%s keeps its Arabic, its phones and its own row numbers', async ([, content]) => {
  expect(await parse(content)).toEqual([
    {
      rowNum: 2,
      values: { full_name: 'علي', phone: '01001234567', parent_phone: '201227654321' },
      errors: [],
    },
    {
      rowNum: 4,
      values: { full_name: 'منى', phone: '01112345678', parent_phone: '+201227654321' },
      errors: [],
    },
  ]);
});

test.for([
  ['full_name,notes\nعلي,a;b;c;d', { full_name: 'علي', notes: 'a;b;c;d' }],
  ['\nfull_name;notes\nعلي;a,b,c,d', { full_name: 'علي', notes: 'a,b,c,d' }],
  ['full_name\nAdel, Youssef', { full_name: 'Adel, Youssef' }],
] as const)('the headers of %j say what parts its cells', async ([content, values]) => {
  expect(await parse(content)).toMatchObject([{ values }]);
});

test('cells are put into the words of the host, and each column names at most one fault', async () => {
  expect(
    await parse('name,title,النوع,commission\nهالة,dr.,أنثى,40\n,Sir,x,101', teachersImportConfig),
  ).toMatchObject([
    { values: { title: 'dr.', gender: 'female' }, errors: [] },
    {
      errors: [
        'Name is required',
        'Title: must be one of (Dr., Prof., Mr., Ms.)',
        "Must be 'male' or 'female' (or Arabic equivalents)",
        'Must be a number between 0 and 100',
      ],
    },
  ]);
  expect(await parse('name,capacity,subject,status\nA,0,جبر,متوقفة', groupsImportConfig)).toMatchObject([
    { values: { status: 'inactive' }, errors: ['Must be a positive integer', 'Semester is required'] },
  ]);
});

test.for(['', 'Full name\n\n'])('a file of %j is called empty', async content => {
  await expect(parse(content)).rejects.toMatchObject({ reason: { key: 'bulk_import.err_empty_sheet' } });
});
