import { type BookType, type CellObject, CFB, utils, write } from '@e965/xlsx';
import { expect, test } from 'vitest';
import { createRandom } from '../../../local/sample/random.ts';
import { groupsImportConfig, studentsImportConfig, teachersImportConfig } from './configs.ts';
import { readRows } from './rows.ts';
import { readImportFile } from './sheet.ts';

const open = (content: BlobPart, config = studentsImportConfig) =>
  readImportFile(new Blob([content]), config, 'en');
const parse = async (content: BlobPart, config = studentsImportConfig) =>
  readRows(await open(content, config), config.columns, 'en');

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

test.for([
  ['الاسم,الموبايل\nعلي,#N/A', { full_name: 'علي', phone: '' }],
  ['الاسم,موبايل الطالب,رقم التليفون\nعلي,,0233334444', { phone: '' }],
  ['الاسم,رقم الأب,رقم الأم\nعلي,,01112345678', { parent_phone: '01112345678' }],
  ['اسم الطالب,موبايل الطالب,اسم ولي الأمر,الموبايل\nعلي,,حسن,01112345678', { full_name: 'علي', phone: '' }],
  ['الاسم,الصف,الاسم,الموبايل\nعلي,أولى,منى,01112345678', { full_name: 'علي', grade: 'أولى' }],
  [
    'الاسم,السعة,المادة,الفصل الدراسي\nA,5,جبر,الفصل الدراسي',
    { name: 'A', semester: 'الفصل الدراسي' },
    groupsImportConfig,
  ],
] as const)('of %j each field has one column', async ([content, values, config]) => {
  expect(await parse(content, config)).toMatchObject([{ values }]);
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
  expect(await parse('الاسم,السعة,المقرر,الدكتور,الترم\nA,5,جبر,منى,خريف', groupsImportConfig)).toMatchObject(
    [{ values: { subject: 'جبر', teacher: 'منى', semester: 'خريف' }, errors: [] }],
  );
  expect(
    await parse('name,capacity,subject,semester,status\nA,0,جبر,,متوقفة', groupsImportConfig),
  ).toMatchObject([
    { values: { status: 'inactive' }, errors: ['Must be a positive integer', 'Semester is required'] },
  ]);
});

/** A workbook with a hidden first sheet. `cells` replaces cells of `rows` by their address. */
function keptWorkbook(rows: unknown[][], cells: Record<string, CellObject>, merged: string[] = []) {
  const sheet = { ...utils.aoa_to_sheet(rows), ...cells, '!merges': merged.map(utils.decode_range) };
  const book = utils.book_new(utils.aoa_to_sheet([['Full name'], ['Old']]));
  utils.book_append_sheet(book, sheet);
  book.Workbook = { Sheets: [{ Hidden: 1 }, { Hidden: 0 }] };
  return write(book, { bookType: 'xlsx', type: 'array' });
}

test('headers are found below a title and skipped further down, and a merged grade counts for all its rows', async () => {
  const rows = [
    ['كشف طلاب سنتر النور'],
    [],
    ['م', 'إسم الطالب', 'رقم\nولى الأمر', 'الصف الدراسى'],
    [1, 'علي', 1001234567, 'تالتة ثانوي'],
    [2, 'منى', 201227654321],
    [],
    [3, 'سارة', '', 'أولى ثانوي'],
    ['م', 'الاسم', 'تليفون ولي الأمر', 'الصف'],
  ];
  expect(await parse(keptWorkbook(rows, {}, ['A1:D1', 'D4:D6']))).toEqual(
    [
      [4, 'علي', '01001234567', 'تالتة ثانوي'],
      [5, 'منى', '201227654321', 'تالتة ثانوي'],
      [7, 'سارة', '', 'أولى ثانوي'],
    ].map(([rowNum, full_name, parent_phone, grade]) => ({
      rowNum,
      values: { full_name, parent_phone, grade },
      errors: [],
    })),
  );
});

test('whatever stands around it, a list is read child by child', async () => {
  const random = createRandom('lists');
  const mobile = () =>
    random.pick(['', `01${random.pick(['0', '1', '2', '5'])}${random.text('0123456789', 8)}`]);
  const PHONE: Column = [['الموبايل', 'رقم التليفون', 'Phone'], mobile, 'phone'];
  const COLUMNS: Column[] = [
    [['موبايل ولي الأمر', 'رقم الأم'], mobile, 'parent_phone'],
    [['الصف', 'السنة الدراسية'], () => random.pick(['', 'أولى', 'الصف الأول', '3']), 'grade'],
    [['ملاحظات'], () => random.pick(['', 'اسم الأم هدى', 'رقم الأب غلط']), 'notes'],
    [['النوع', 'نوع القيد'], () => random.pick(['طالب', 'طالبة'])],
    [['الصلة', 'ولي الأمر'], () => random.pick(['', 'الأب', 'الأم', 'ولي أمر'])],
    [['م', 'رقم'], () => String(random.int(1, 9))],
  ];
  const TITLES = [['أسماء الطلاب'], ['الصف', 'أولى ثانوي'], ['سنتر النور', '', 'السبت']];

  for (let i = 0; i < 200; i++) {
    const others = random.shuffle(COLUMNS).slice(0, random.int(0, COLUMNS.length));
    const chosen = random.shuffle([PHONE, ...others]);
    const place = random.int(0, chosen.length);
    const withName = (name: string, cells: string[]) => cells.toSpliced(place, 0, name);
    const head = withName(
      random.pick(['الاسم', 'اسم الطالب', 'الاسم رباعي']),
      chosen.map(([headings]) => random.pick(headings)),
    );
    const children = Array.from({ length: random.int(1, 6) }, () => chosen.map(([, cell]) => cell()));
    // There may be another class beside the list, with other people's phones.
    const isAlone = random.chance(0.7);
    const headLine = isAlone ? head : [...head, 'الاسم', 'موبايل ولي الأمر', 'رقم الأم', 'الصف'];
    const stranger = isAlone ? [] : ['هدى', '01099999999', '01099999998', 'تالتة'];
    const lines = [
      ...random.shuffle(TITLES).slice(0, random.int(0, 2)),
      ...children.flatMap((cells, n) => [
        ...(n === 0 || random.chance(0.2) ? [headLine] : []),
        [...withName(random.pick(['كامل', 'طالب متفوق', 'منى علي', 'أسماء']), cells), ...stranger],
      ]),
    ];
    const told = (pairs: [key: string, cell: string][]) =>
      Object.fromEntries(pairs.filter(([key, cell]) => key && cell));
    const expected = children.map(cells => told(chosen.map(([, , key = ''], n) => [key, cells[n] ?? ''])));
    const list = lines.map(line => line.join()).join('\n');
    const read = (await parse(list)).map(({ values: { full_name: _, ...values } }) =>
      told(Object.entries(values)),
    );
    expect(read, list).toEqual(expected);
  }
});

type Column = [headings: string[], cell: () => string, key?: string];

test('headings that come again, totals and signatures are no students', async () => {
  const rows = [
    ['م', 'الاسم', 'الموبايل'],
    ['1', 'علي', ''],
    ['', 'الصف الثاني', ''],
    ['م', 'الاسم', 'التوقيع'],
    ['1', 'منى', ''],
    ['الإجمالي', '152', ''],
    ['توقيع المسئول: .....', 'أ/ سامي', ''],
    ['', '.....', ''],
  ];
  const nobody = { errors: [expect.stringContaining('not like a name')] };
  expect(await parse(rows.map(row => row.join()).join('\n'))).toMatchObject([
    { values: { full_name: 'علي' }, errors: [] },
    nobody,
    { values: { full_name: 'منى' }, errors: [] },
    nobody,
    nobody,
    nobody,
  ]);
});

test('what Excel makes of percentages and of 1/3 is undone or marked', async () => {
  const rate = (v: number): CellObject => ({ t: 'n', v, z: '0%' });
  const rows = [
    ['الاسم', 'النوع', 'نسبة العمولة %'],
    ['هالة', 'انثي'],
    ['سامي', 'ذكر'],
    ['منى', '', '40%'],
    ['نادر', '', 0.35],
    ['علا', '', '0.5%'],
  ];
  const teachers = await parse(keptWorkbook(rows, { C2: rate(0.4), C3: rate(0.125) }), teachersImportConfig);
  expect(teachers).toMatchObject([
    { values: { gender: 'female', commission: '40' }, errors: [] },
    { values: { gender: 'male', commission: '12.5' }, errors: [] },
    { values: { commission: '40' }, errors: [] },
    { values: { commission: '35' }, errors: [] },
    { values: { commission: '0.5' }, errors: [] },
  ]);

  const day: CellObject = { t: 'n', v: 45717, z: 'd-mmm' };
  const marked = [{ errors: [expect.stringMatching(/^Grade: the spreadsheet turned this into a date/)] }];
  const students = keptWorkbook([['Full name', 'Grade', 'Internal notes'], ['علي']], { B2: day, C2: day });
  expect(await parse(students)).toMatchObject(marked);
  for (const text of ['1-Mar', '01-مارس', 'Mar-25', 'يناير-25', '01/03/2025'])
    expect(await parse(`full_name,grade,notes\nعلي,${text},${text}`)).toMatchObject(marked);
  for (const text of ['1-أدبي', 'Marwan-10', 'مارسيل-12', '2026/2027'])
    expect(await parse(`full_name,grade\nعلي,${text}`)).toMatchObject([{ errors: [] }]);
});

test('phones that Excel has parted like amounts are phones, and a caption or a total is nobody', async () => {
  const amount: CellObject = { t: 'n', v: 1001234567, z: '#,##0' };
  const list = [['علي'], ['مجموعة السبت'], ['منى', '-', 0], ['سارة'], ['إجمالي عدد الطلاب: 1'], ['الإجمالي']];
  const rows = [['Full name', 'Phone', 'Parent phone'], ...list];
  const cells: Record<string, CellObject> = {
    B2: amount,
    C2: { ...amount, z: '0.00' },
    B5: { t: 'e', v: 0x2a, w: '#N/A' },
  };
  const total = { errors: ['This looks like a title or the total of the list, not like a name'] };
  expect(await parse(keptWorkbook(rows, cells, ['A3:C3', 'B2:C2']))).toMatchObject([
    { values: { phone: '01001234567', parent_phone: '01001234567' }, errors: [] },
    total,
    { values: { phone: '', parent_phone: '' }, errors: [] },
    { values: { phone: '' }, errors: [] },
    total,
    total,
  ]);
});

test('a stray quotation mark swallows no rows, and a cell too long to send is named', async () => {
  expect(
    await parse('full_name,notes,grade\nعلي,"مجتهد,1\nمنى,"سطر ""أول""\nسطر تاني",2\nسارة,شبر 5",3'),
  ).toMatchObject([
    { rowNum: 2, values: { full_name: 'علي', notes: '"مجتهد', grade: '1' } },
    { rowNum: 3, values: { full_name: 'منى', notes: 'سطر "أول"\nسطر تاني', grade: '2' } },
    { rowNum: 4, values: { full_name: 'سارة', notes: 'شبر 5"', grade: '3' } },
  ]);
  expect(await parse(`full_name,notes\nعلي,${'x'.repeat(20_001)}\nمنى,`)).toMatchObject([
    { errors: [expect.stringMatching(/^Internal notes is too long/)] },
    { errors: [] },
  ]);
});

test('a list with something in its last column is read like any other', async () => {
  const cell = (ref: string, text: string) => `<c r="${ref}" t="inlineStr"><is><t>${text}</t></is></c>`;
  const rows = Array.from(
    { length: 10_001 },
    (_, n) =>
      `<row r="${n + 1}">${cell(`A${n + 1}`, n ? `طالب ${n}` : 'Full name')}${cell(`XFD${n + 1}`, '.')}</row>`,
  );
  const archive = CFB.read(new Uint8Array(workbook('xlsx')), { type: 'buffer' });
  CFB.find(archive, '/xl/worksheets/sheet1.xml').content = Buffer.from(
    `<worksheet><sheetData>${rows.join('')}</sheetData></worksheet>`,
  );
  const sheet = await open(CFB.write(archive, { fileType: 'zip', type: 'buffer', compression: true }));
  const read = readRows(sheet, studentsImportConfig.columns, 'en');
  expect(read).toHaveLength(10_000);
  expect(read.at(-1)).toMatchObject({ rowNum: 10_001, values: { full_name: 'طالب 10000' } });
  expect(sheet.columns.map(({ name }) => name)).toEqual(['Full name · A', '. · XFD']);
});

test('where no line has a known name, every line is a row, and a column is called by what stands in it first', async () => {
  const sheet = await open('1,علي\n2,منى,01112345678');
  expect(sheet.columns.map(({ name }) => name)).toEqual(['1 · A', 'علي · B', '01112345678 · C']);
  const { columns } = studentsImportConfig;
  expect(readRows(sheet, columns, 'en')).toMatchObject([
    { errors: ['Full name is required'] },
    { errors: ['Full name is required'] },
  ]);
  const chosen = { full_name: [1], phone: [2] };
  expect(readRows({ ...sheet, chosen }, columns, 'en')).toEqual([
    { rowNum: 1, values: { full_name: 'علي', phone: '' }, errors: [] },
    { rowNum: 2, values: { full_name: 'منى', phone: '01112345678' }, errors: [] },
  ]);
});

test('a class whose headings name less than those of the next one loses nobody', async () => {
  expect(await parse('الاسم,الموبايل\nعلي,\nالاسم,الموبايل,الصف\nمنى,,أولى')).toMatchObject([
    { values: { full_name: 'علي' } },
    { values: { full_name: 'منى', grade: 'أولى' } },
  ]);
});

test.for(['', 'Full name\n\n'])('a file of %j is called empty', async content => {
  await expect(parse(content)).rejects.toMatchObject({ reason: { key: 'bulk_import.err_empty_sheet' } });
});
