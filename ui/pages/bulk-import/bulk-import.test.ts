import { readFile } from 'node:fs/promises';
import { utils, write } from '@e965/xlsx';
import { afterEach, expect, test } from 'vitest';
import { type Language, translate } from '../../../common/texts.ts';
import { schema } from '../../../db/client.ts';
import { startScreens } from '../../../tests/support/centre.ts';

const { ground, page, open, make, query, dialog, button, becomeUniversity } = await startScreens();

afterEach(() => query('truncate students, groups, subjects, teachers, semesters cascade'));

async function openImport(path: string, language: Language) {
  await open(path, { language });
  await page.getByRole('button', { name: translate(language, 'common.import'), exact: true }).click();
}

const choose = (content: string | Buffer) =>
  dialog
    .locator('input[type=file]')
    .setInputFiles({ name: 'sheet', mimeType: '', buffer: Buffer.from(content) });

test.for([
  ['ar', 'منى سمير', 'الفصل الثاني 2026'],
  ['en', 'Mona Samir', 'Spring 2026'],
] as const)('every template goes through as it is downloaded (%s)', async ([language, teacher, semester]) => {
  await make.teacher({ name: teacher });
  await make.semester({ name: semester });
  const button = (key: string) =>
    dialog.getByRole('button', { name: translate(language, key, { count: 1 }) });

  for (const entity of ['teachers', 'subjects', 'groups', 'students']) {
    await openImport(`/${entity}`, language);
    const [download] = await Promise.all([
      page.waitForEvent('download'),
      button('bulk_import.download_template').click(),
    ]);
    expect(download.suggestedFilename()).toBe(`morvelo-${entity}-template.xlsx`);
    await choose(await readFile(await download.path()));
    await button('bulk_import.import_btn').click();
    await dialog.getByText(translate(language, 'bulk_import.imported', { count: 1 })).waitFor();
  }
  expect(await query('select commission_type from teachers where commission = 40')).toEqual([
    { commission_type: 'percent' },
  ]);
});

test('refused rows are named as the sheet numbers them, and the dialog shows that it is at work', async () => {
  await make.teacher({ email: 'taken@x.eg' });
  await openImport('/teachers', 'en');
  await choose(await readFile('ui/public/teacher-avatars/Male 1.webp'));
  await dialog.getByText("We couldn't read this file").waitFor();

  await choose('name,email\nهالة,\n\n,no name\nسامي,taken@x.eg');
  await dialog.getByText('3 rows found · 2 valid · 1 with errors').waitFor();
  await dialog.getByText('Name is required (+1)').waitFor();
  ground.database.pause();
  await dialog.getByRole('button', { name: 'Import 2 rows' }).click();
  await dialog.getByText('Importing rows…').waitFor();
  ground.database.resume();

  await page.locator('article', { hasText: 'هالة' }).waitFor();
  await dialog.getByText('Row 5: This email is already registered').waitFor();
  await page.locator('.dialog-foot button').click();
  await page.getByRole('button', { name: 'Import', exact: true }).click();
  await dialog.getByText('Drop a CSV or Excel file here').waitFor();
});

test('without the database the preview stays for the next try, whose refusals are told in Arabic', async () => {
  await make.teacher({ name: 'هالة' });
  await openImport('/subjects', 'ar');
  await choose('name,teachers,status\nجبر,هالة,متوقف\nك,\nكيمياء,سامي;نادر\nأحياء,هالة;هالة');
  const send = dialog.getByRole('button', { name: 'استيراد 4 صف' });
  await dialog.getByRole('cell', { name: 'غير نشط' }).waitFor();
  ground.database.cut();
  await send.click();
  await page.getByText('خطأ في الاتصال').waitFor();
  ground.database.resume();

  await send.click();
  await dialog.getByText('1 صف اتضاف بنجاح').waitFor();
  expect(await dialog.getByRole('listitem').allInnerTexts()).toEqual([
    'صف 3: الاسم لازم يكون حرفين على الأقل',
    expect.stringMatching(/^صف 4: مفيش مدرس اسمه ".سامي."، مفيش مدرس اسمه ".نادر."$/),
    'صف 5: نفس الاسم مكتوب مرتين',
  ]);
});

test('a corrected sheet adds only what was missing, and the end tells what was left out', async () => {
  await openImport('/students', 'ar');
  const importOne = () => dialog.getByRole('button', { name: 'استيراد 1 صف' }).click();
  const sheet = (phone: string) =>
    `كشف الطلاب\nالاسم بالكامل,تليفون ولى الأمر,السن,الصف الدراسي\nعلي,01001234567,15,رابعة\nمنى,${phone},16,`;
  await choose(sheet('0111'));
  await dialog.getByText('أعمدة مش هتتاخد من الملف: \u2068السن · C\u2069').waitFor();
  await dialog.getByText(/مش موجودة في السنتر.*رابعة/).waitFor();
  await importOne();
  await dialog.getByText('1 صف اتساب عشان فيه أخطاء').waitFor();
  expect(await dialog.getByRole('listitem').allInnerTexts()).toEqual(['صف 4: صيغة رقم التليفون غلط']);
  await page.locator('.dialog-foot button').click();

  await page.getByRole('button', { name: 'استيراد', exact: true }).click();
  await choose(sheet('01112345678'));
  await dialog.getByRole('cell', { name: 'متسجل قبل كده' }).waitFor();
  expect(await dialog.getByRole('checkbox').count()).toBe(1);
  expect(await dialog.getByText('صفوف ممكن تكون متسجلة قبل كده').count()).toBe(0);
  await importOne();
  await dialog.getByText('1 صف ما اتضافش، عشان ممكن يكون متسجل قبل كده').waitFor();
  expect(await query('select full_name, parent_phone from students order by parent_phone')).toEqual([
    { full_name: 'علي', parent_phone: '01001234567' },
    { full_name: 'منى', parent_phone: '01112345678' },
  ]);
});

test('of several sheets the first is read, which is said', async () => {
  const book = utils.book_new();
  const sheets = {
    أولى: [['الاسم'], ['منى']],
    فاضي: [],
    تانية: [['الاسم'], ['هدى']],
    'Allowed Values': [['x']],
  };
  for (const [name, rows] of Object.entries(sheets))
    utils.book_append_sheet(book, utils.aoa_to_sheet(rows), name);
  await openImport('/students', 'ar');
  await choose(write(book, { type: 'buffer' }));
  await dialog.getByText(/اتقرا شيت .أولى. بس، وما اتقراش: .تانية.\./).waitFor();
});

test('errors come first, then students who may exist already, who are only added if they are ticked', async () => {
  await make.student({ fullName: 'شيماء محمد', grade: 'أولى', phone: null, parentPhone: '01001234567' });
  await make.student({ fullName: 'علي حسن', phone: null, parentPhone: null });
  await openImport('/students', 'ar');
  await choose(
    [
      'الاسم,رقم ولي الأمر',
      'هدى,01112345678',
      'هدى,01112345678',
      'علي حسن,01212345678',
      'شيما محمد,01001234567',
      'منى,0111',
      'سلمى,0101234567',
      'الإجمالي: 5',
    ].join('\n'),
  );
  await dialog.getByText('صفوف ممكن تكون متسجلة قبل كده: 3').waitFor();
  const verdicts = await dialog.locator('tbody tr td:last-child').allInnerTexts();
  expect(verdicts.map(text => text.replace(/[\u2068\u2069]/g, '').split('\n')[0])).toEqual([
    'صيغة رقم التليفون غلط',
    'ممكن يكون: علي حسن',
    'ممكن يكون: شيماء محمد · أولى · 01001234567',
    'الصف ده فيه خانة واحدة بس. شيل العلامة لو ده مش اسم.',
    'رقم التليفون ناقص أو زايد. راجعه.',
    'ممكن يكون مكرر، زي صف 2: هدى · 01112345678',
    '',
  ]);
  await dialog.getByText('من غير عمود مش هيتسجل الصف الدراسي').waitFor();
  await dialog.getByRole('checkbox', { name: '4' }).click();
  await dialog.getByRole('checkbox', { name: '8' }).click();
  await dialog.getByRole('button', { name: 'استيراد 3 صف' }).click();
  await dialog.getByText('3 صف اتضاف بنجاح').waitFor();
  expect(await dialog.getByRole('listitem').allInnerTexts()).toEqual([
    expect.stringContaining('صف 5: ممكن يكون'),
    expect.stringMatching(/^صف 3: ممكن يكون مكرر، زي صف 2: .*01112345678/),
    'صف 6: صيغة رقم التليفون غلط',
  ]);
  expect(await query('select full_name from students order by full_name')).toEqual(
    ['سلمى', 'شيماء محمد', 'علي حسن', 'علي حسن', 'هدى'].map(full_name => ({ full_name })),
  );
});

test('rows that a filter hides come last, and are only added if they are ticked', async () => {
  const sheet = utils.aoa_to_sheet([
    ['الاسم', 'رقم ولي الأمر'],
    ...['هدى', 'هدى', 'سلمى'].map(name => [name, '01112345678']),
  ]);
  sheet['!rows'] = [{}, { hidden: true }, {}, { hidden: true }];
  await openImport('/students', 'ar');
  await choose(write(utils.book_new(sheet), { type: 'buffer' }));
  await dialog.getByText('صفوف مخفية في الشيت: 2. مش هتتضاف غير لو علّمت عليها.').waitFor();
  await button('استيراد 1 صف').waitFor();
  expect(await dialog.locator('tbody td:first-child').allInnerTexts()).toEqual(['3', '2', '4']);
  await dialog.getByRole('checkbox', { name: '4' }).click();
  await button('استيراد 2 صف').click();
  await dialog.getByText('2 صف اتضاف بنجاح').waitFor();
  expect(await query('select full_name from students order by full_name')).toEqual([
    { full_name: 'سلمى' },
    { full_name: 'هدى' },
  ]);
});

test('of many namesakes the first few are named', async () => {
  for (const parentPhone of ['01001234561', '01001234562', '01001234563', '01001234564', '01001234565'])
    await make.student({ fullName: 'أحمد محمد', phone: null, parentPhone });
  await openImport('/students', 'ar');
  await choose('الاسم\nأحمد محمد');
  await dialog.getByRole('cell', { name: /ممكن يكون: .*…و2 كمان/ }).waitFor();
});

test('in a university, parents’ numbers are only missed if the sheet has none of the students’ own', async () => {
  await becomeUniversity();
  await openImport('/students', 'ar');
  await choose('الاسم,رقمه\nعلي حسن,01112345678');
  const warning = dialog.getByText('من غير أي أرقام، الرسايل مش هتوصل للطلاب');
  await warning.waitFor();
  await dialog.getByRole('combobox', { name: 'التليفون', exact: true }).click();
  await page.getByRole('option', { name: 'رقمه · B' }).click();
  await warning.waitFor({ state: 'detached' });
});

test('a person says which column is what, and to which branch they go', async ({ onTestFinished }) => {
  onTestFinished(async () => void (await query('truncate branches cascade')));
  for (const name of ['المعادي', 'الدقي']) await make.row(schema.branches, { name });
  await openImport('/students', 'ar');
  await choose(
    'اسم الطالب,موبايل الطالب,اسم ولي الأمر,الموبايل,رقم البيت\nعلي,,حسن,,0233334444\nمنى,,سمير,01112345678,',
  );
  const pick = async (label: string | RegExp, option: string) => {
    await dialog.getByRole('combobox', { name: label }).click();
    await page.getByRole('option', { name: option }).click();
  };
  await dialog.getByText('من غير عمود، الرسايل مش هتوصل للأهالي').waitFor();
  await pick('تليفون ولي الأمر', 'الموبايل · D');
  await dialog.getByRole('cell', { name: '01112345678' }).waitFor();
  await pick('ولو مفيهوش رقم', 'رقم البيت · E');
  await dialog.getByRole('cell', { name: '0233334444' }).waitFor();

  const send = dialog.getByRole('button', { name: 'استيراد 2 صف' });
  expect(await send.isDisabled()).toBe(true);
  await pick('الفرع', 'الدقي');
  await send.click();
  await dialog.getByText('2 صف اتضاف بنجاح').waitFor();
  const stored = `select full_name, students.phone, parent_phone, name
    from students join branches on branches.id = branch_id`;
  expect(await query(`${stored} order by full_name`)).toEqual([
    { full_name: 'علي', phone: null, parent_phone: '0233334444', name: 'الدقي' },
    { full_name: 'منى', phone: null, parent_phone: '01112345678', name: 'الدقي' },
  ]);
});
