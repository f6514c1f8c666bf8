import { type BookType, type CellObject, CFB, utils, write } from '@e965/xlsx';
import { expect, test } from 'vitest';
import { createRandom } from '../../../local/sample/random.ts';
import {
  groupsImportConfig,
  studentsImportConfig,
  subjectsImportConfig,
  teachersImportConfig,
} from './configs.ts';
import { readRows } from './rows.ts';
import { parseImportFile } from './sheet.ts';

const open = (content: BlobPart, config = studentsImportConfig) =>
  parseImportFile(new Blob([content]), config, 'en');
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
  ['ID,full_name,notes\n1,علي,"a;b\nc"', { full_name: 'علي', notes: 'a;b\nc' }],
  ['\nfull_name;notes\nعلي;a,b', { full_name: 'علي', notes: 'a,b' }],
  ['full_name\nعلي   حسن', { full_name: 'علي   حسن' }],
  [
    '<table><tr><td>full_name</td><td>phone</td></tr><tr><td>علي</td><td>01001234567</td></tr></table>',
    { full_name: 'علي', phone: '01001234567' },
  ],
] as const)('the text file %j is read cell by cell', async ([content, values]) => {
  expect(await parse(content)).toMatchObject([{ values }]);
});

test.for([
  ['الاسم,موبايل الطالب,رقم التليفون\nعلي,,0233334444', { phone: '' }],
  ['الاسم,التليفون,الموبايل\nعلي,0233334444,01012345678', { phone: '01012345678' }],
  ['الاسم,موبايل الأم,تليفون الأب,موبايل الأب\nعلي,,0233334444,01112345678', { parent_phone: '01112345678' }],
  ['الاسم,الموبايل,التليفون\nمنى,01012345678,0233334444', { phone: '01012345678' }, teachersImportConfig],
  ['الاسم,رقم الأب,رقم الأم\nعلي,ــ,01112345678', { parent_phone: '01112345678' }],
  ['الاسم,رقم الأب,رقم الأم\nعلي,مسافر,01112345678', { parent_phone: '01112345678' }],
  ['الاسم,رقم الأب,رقم الأم\nعلي,0100123456,01112345678', { parent_phone: '01112345678' }],
  ['الاسم,رقم الأب,رقم الأم\nعلي,01000000000,01112345678', { parent_phone: '01112345678' }],
  ['الاسم\n٢ـ علي حسن', { full_name: 'علي حسن' }],
  ['الاسم\n(2) 3omar', { full_name: '3omar' }],
  ['الاسم\n010 1234 5678 علي', { full_name: '010 1234 5678 علي' }],
  ['الاسم,المرحلة,الصف\nعلي,ثانوي,تالتة ثانوي', { grade: 'تالتة ثانوي' }],
  ['السنة الدراسية,الصف,الصف الدراسي,الاسم\n2026,3,تالتة ثانوي,علي', { grade: 'تالتة ثانوي' }],
  ['المادة,المرحلة,الصف\nجبر,ثانوي,تالتة ثانوي', { level: 'تالتة ثانوي' }, subjectsImportConfig],
  ['المادة,المدرس\nجبر,منى', { name: 'جبر', teachers: 'منى' }, subjectsImportConfig],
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
    await parse(
      'name,title,phone,النوع,commission\nهالة,dr.,لا يوجد,أنثى,40\n,Sir,فيزياء,x,101',
      teachersImportConfig,
    ),
  ).toMatchObject([
    { values: { title: 'dr.', phone: '', gender: 'female' }, errors: [] },
    {
      errors: [
        'Name is required',
        'Title: must be one of (Dr., Prof., Mr., Ms.)',
        'Invalid phone format',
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

/** `cells` replaces cells of `rows` by their address. */
function keptWorkbook(rows: unknown[][], cells: Record<string, CellObject>, merged: string[] = []) {
  const sheet = { ...utils.aoa_to_sheet(rows), ...cells, '!merges': merged.map(utils.decode_range) };
  return write(utils.book_new(sheet), { bookType: 'xlsx', type: 'array' });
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

test('a name that is merged over two rows is one child with two numbers', async () => {
  const rows = [
    ['الاسم', 'رقم ولي الأمر'],
    ['علي', '01001234567'],
    ['', '01112345678'],
    ['منى', '01001234567'],
    ['', '01001234567'],
    ['سارة', '01001234567'],
  ];
  const sheet = await open(keptWorkbook(rows, {}, ['A2:A3', 'A4:A5']));
  const read = (chosen = sheet.chosen) =>
    readRows({ ...sheet, chosen }, studentsImportConfig.columns, 'en').map(({ values }) => values);
  expect(read()).toEqual([
    { full_name: 'علي', parent_phone: '01001234567', phone: '01112345678' },
    { full_name: 'منى', parent_phone: '01001234567' },
    { full_name: 'سارة', parent_phone: '01001234567' },
  ]);
  expect(read({ ...sheet.chosen, phone: [1] })[0]).toEqual(read()[0]);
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

test('percentages and phones are read as they are, not as Excel shows them', async () => {
  const shown = (v: number, z: string): CellObject => ({ t: 'n', v, z });
  const rows = [
    ['الاسم', 'النوع', 'نسبة العمولة %', 'الموبايل'],
    ['هالة', 'انثي'],
    ['سامي', 'ذكر', '', '-'],
    ['منى', '', '40%', 0],
  ];
  const cells: Record<string, CellObject> = {
    C2: shown(0.4, '0%'),
    D2: shown(1001234567, '#,##0'),
    C3: shown(0.125, '0%'),
    D4: { t: 'e', v: 0x2a, w: '#N/A' },
  };
  expect(await parse(keptWorkbook(rows, cells), teachersImportConfig)).toMatchObject([
    { values: { gender: 'female', commission: '40', phone: '01001234567' }, errors: [] },
    { values: { gender: 'male', commission: '12.5', phone: '' }, errors: [] },
    { values: { commission: '40', phone: '' }, errors: [] },
  ]);
});

test('a share between 0 and 1 is refused', async () => {
  const shares = ['0', '1', '12.5', '40%', '0.4', '٠.٢٥'];
  const rows = await parse(
    ['name,commission', ...shares.map(share => `منى,${share}`)].join('\n'),
    teachersImportConfig,
  );
  expect(rows.map(({ errors }) => errors.length)).toEqual([0, 0, 0, 0, 1, 1]);
});

test.for<BookType>(['xlsx', 'biff8'])('hidden sheets are neither read nor named (%s)', async bookType => {
  const book = utils.book_new();
  for (const name of ['2024', '2025', '2026', 'أسعار'])
    utils.book_append_sheet(book, utils.aoa_to_sheet([['Full name'], [name]]), name);
  book.Workbook = { Sheets: [{ Hidden: 2 }, { Hidden: 1 }, { Hidden: 0 }, { Hidden: 1 }] };
  const sheet = await open(write(book, { bookType, type: 'array' }));
  expect(readRows(sheet, studentsImportConfig.columns, 'en')).toMatchObject([
    { values: { full_name: '2026' } },
  ]);
  expect(sheet.ofSeveral).toBeUndefined();
});

test('a cell too long to send is named', async () => {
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

test('a workbook with a colour that the library refuses is read', async () => {
  const archive = CFB.read(new Uint8Array(workbook('xlsx')), { type: 'buffer' });
  const styles = CFB.find(archive, '/xl/styles.xml');
  styles.content = Buffer.from(Buffer.from(styles.content).toString().replace('theme="1"', 'theme="15"'));
  expect(await parse(CFB.write(archive, { fileType: 'zip', type: 'buffer' }))).toHaveLength(2);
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

test.for([
  ['الاسم,الموبايل\nعلي,01112345678\nمجموعة السبت 4\nمنى,\nهدى,010\nسارة,011', [3, 4]],
  ['م,الاسم,الموبايل\n1,علي,\n2,منى,\n,توقيع المدير,', [4]],
  ['الاسم,الموبايل\nعلي,\nمنى,\nهدى,01112345678', []],
] as const)(
  'in %j the rows with a single cell are marked, unless most have one',
  async ([content, marked]) => {
    const lone = (await parse(content)).filter(({ isLone }) => isLone);
    expect(lone.map(({ rowNum }) => rowNum)).toEqual(marked);
  },
);

test('a class whose headings name less than those of the next one loses nobody', async () => {
  expect(await parse('الاسم,الموبايل\nعلي,\nالاسم,الموبايل,الصف\nمنى,,أولى')).toMatchObject([
    { values: { full_name: 'علي' } },
    { values: { full_name: 'منى', grade: 'أولى' } },
  ]);
});

test.for(['', 'Full name\n\n'])('a file of %j is called empty', async content => {
  await expect(parse(content)).rejects.toMatchObject({ reason: { key: 'bulk_import.err_empty_sheet' } });
});
