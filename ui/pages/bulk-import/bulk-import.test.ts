import { readFile } from 'node:fs/promises';
import { utils, write } from '@e965/xlsx';
import { afterEach, expect, test } from 'vitest';
import { type Language, translate } from '../../../common/texts.ts';
import { startScreens } from '../../../tests/support/centre.ts';

const { ground, page, open, make, query, dialog } = await startScreens();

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
  const send = dialog.getByRole('button', { name: 'استيراد 4 صفوف' });
  await dialog.getByRole('cell', { name: 'غير نشط' }).waitFor();
  ground.database.cut();
  await send.click();
  await page.getByText('خطأ في الاتصال').waitFor();
  ground.database.resume();

  await send.click();
  await dialog.getByText('صف واحد اتضاف بنجاح').waitFor();
  expect(await dialog.getByRole('listitem').allInnerTexts()).toEqual([
    'صف 3: الاسم لازم يكون حرفين على الأقل',
    expect.stringMatching(/^صف 4: مفيش مدرس اسمه ".سامي."، مفيش مدرس اسمه ".نادر."$/),
    'صف 5: نفس الاسم مكتوب مرتين',
  ]);
});

test('a corrected sheet adds only what was missing, and the end tells what was left out', async () => {
  await openImport('/students', 'ar');
  const importOne = () => dialog.getByRole('button', { name: 'استيراد صف واحد' }).click();
  const sheet = (phone: string) =>
    `كشف الطلاب\nالاسم بالكامل,تليفون ولى الأمر,السن,الصف الدراسي\nعلي,01001234567,15,رابعة\nمنى,${phone},16,`;
  await choose(sheet('مفيش'));
  await dialog.getByText('أعمدة مش هتتاخد من الملف: \u2068السن\u2069').waitFor();
  await dialog.getByText(/مش موجودة في السنتر.*رابعة/).waitFor();
  await importOne();
  await dialog.getByText('صف واحد اتساب عشان فيه أخطاء').waitFor();
  expect(await dialog.getByRole('listitem').allInnerTexts()).toEqual(['صف 4: صيغة رقم التليفون غلط']);
  await page.locator('.dialog-foot button').click();

  await page.getByRole('button', { name: 'استيراد', exact: true }).click();
  await choose(sheet('01112345678'));
  await dialog.getByRole('cell', { name: 'متسجل قبل كده' }).waitFor();
  await importOne();
  await dialog.getByText('صف واحد متسجل قبل كده، وما اتضافش تاني').waitFor();
  expect(await query('select full_name, parent_phone from students order by parent_phone')).toEqual([
    { full_name: 'علي', parent_phone: '01001234567' },
    { full_name: 'منى', parent_phone: '01112345678' },
  ]);
});

test('of several sheets the first is read, which is said, and whoever is there is added again only on purpose', async () => {
  await make.student({ fullName: 'علي حسن', phone: '01001234567', parentPhone: null });
  const book = utils.book_new();
  const sheets = {
    أولى: [
      ['الاسم', 'موبايل'],
      ['علي حسن', '01001234567'],
      ['منى علي', '01112345678'],
      ['منى علي', '01112345678'],
    ],
    فاضي: [],
    تانية: [['الاسم'], ['هدى']],
    'Allowed Values': [['x']],
  };
  for (const [name, rows] of Object.entries(sheets))
    utils.book_append_sheet(book, utils.aoa_to_sheet(rows), name);
  await openImport('/students', 'ar');
  await choose(write(book, { type: 'buffer' }));
  await dialog.getByText(/اتقرا شيت .أولى. بس، وما اتقراش: .تانية.\./).waitFor();
  await dialog.getByText('3 صفوف في الشيت · 3 سليمة · واحد متسجل قبل كده · واحد مكرر').waitFor();

  const again = dialog.getByRole('checkbox', { name: 'ضيف المتسجل' });
  const question = page.getByRole('alertdialog', { name: 'تضيف صفين مرة تانية؟' });
  await again.click();
  await question.getByRole('button', { name: 'إلغاء' }).click();
  await dialog.getByRole('button', { name: 'استيراد صف واحد' }).waitFor();
  await again.click();
  await question.getByRole('button', { name: 'ضيفهم' }).click();
  await dialog.getByRole('button', { name: 'استيراد 3 صفوف' }).waitFor();
  await again.click();
  await dialog.getByRole('button', { name: 'استيراد صف واحد' }).click();
  await dialog.getByText('صف واحد مكرر في الشيت، واتضاف مرة واحدة بس').waitFor();
  expect(await query('select full_name from students order by created_at')).toEqual([
    { full_name: 'علي حسن' },
    { full_name: 'منى علي' },
  ]);
});
