import { expect, test } from 'vitest';
import { startScreens } from '../../../tests/support/centre.ts';

const { api, page, open, button } = await startScreens();
await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);

async function paste(html: string, plain: string) {
  await page.evaluate(
    copied => {
      const blobs = Object.entries(copied).map(([type, text]) => [type, new Blob([text], { type })]);
      return navigator.clipboard.write([new ClipboardItem(Object.fromEntries(blobs))]);
    },
    { 'text/html': html, 'text/plain': plain },
  );
  await page.keyboard.press('ControlOrMeta+V');
}

const blanks = '\u00A0'.repeat(6);

/** What is copied, its plain text and what is pasted; without the last, the plain text. */
const LINES: [string, string, string?][] = [
  ['<p>1) ما قيمة 2<sup>3</sup> + 1 ؟</p>', '1) ما قيمة 23 + 1 ؟', '1) ما قيمة 2³ + 1 ؟'],
  ['<p>أ) 10<span style="vertical-align:super">-١٩</span></p>', 'أ) 10-١٩', 'أ) 10⁻¹⁹'],
  ['<ol><li>H<sub>2</sub>O &lt; 3</li></ol>', 'ب) H2O < 3', 'ب) H₂O < 3'],
  ['<p>on the 1<sup>st</sup> day</p>', 'on the 1st day'],
  [
    '<p>2) أعرب: جاء <u>الطا</u>&#8206;<u>لبُ</u> مسرعًا</p>',
    '2) أعرب: جاء الطالبُ مسرعًا',
    '2) أعرب: جاء [الطالبُ] مسرعًا',
  ],
  [`<p>قال <u>${blanks}</u> الحق</p>`, `قال ${blanks} الحق`, 'قال ____ الحق'],
  ['<p>أ) <u>فاعل</u></p>', 'أ) فاعل'],
  ['<p><u>ب) حال</u></p>', 'ب) حال'],
  ['<p>أ ـ طنطا ب ـ <u>القاهرة</u></p>', 'أ ـ طنطا ب ـ القاهرة'],
  ['<p>*<u>ب: القاهرة</u></p>', '*ب: القاهرة'],
  ['<p>جــ) <u>أسوان</u></p>', 'جــ) أسوان'],
  ['<p>د : <u>الأقصر</u></p>', 'د : الأقصر'],
  ['<p>أعجبني <u>هـذا</u> الكتاب</p>', 'أعجبني هـذا الكتاب', 'أعجبني [هـذا] الكتاب'],
  ['<p>a) one <u>b</u>) two c) <u>three</u> d) four</p>', 'a) one b) two c) three d) four'],
  ['<p><u>Answer</u>: b</p>', 'Answer: b'],
  ['<p><u>3</u>) see <a href="https://x.example"><u>this</u></a> page</p>', '3) see this page'],
];

test('a sheet keeps its powers, and the words that are underlined', async () => {
  const bank = await api.questionBanks.create({ name: 'أسئلة' });
  await open(`/question-banks/${bank.id}`);
  await button('إلصاق مجموعة MCQs').click();
  const sheet = page.getByRole('dialog').getByRole('textbox');
  await sheet.click();
  await paste(LINES.map(([html]) => html).join('\n'), LINES.map(([, plain]) => plain).join('\r\n'));
  await expect
    .poll(async () => (await sheet.inputValue()).split('\n'))
    .toEqual(LINES.map(([, plain, pasted]) => pasted ?? plain));
  await page.keyboard.press('ControlOrMeta+Z');
  await expect.poll(() => sheet.inputValue()).toBe('');

  await paste(
    '<p>أوجد س: 3 + 2x<sup>2</sup> = 7</p><p>أ) 1</p><p>ب) 2</p>',
    'أوجد س: 3 + 2x2 = 7\nأ) 1\nب) 2',
  );
  const formula = 'أوجد س: \u200E3 + 2x² = 7';
  await page.getByText(formula).click({ clickCount: 3 });
  await page.keyboard.press('ControlOrMeta+C');
  await expect.poll(() => page.evaluate(() => navigator.clipboard.readText())).toContain(formula);
  await button('إضافة 1 سؤال').click();
  await expect.poll(async () => (await api.bankQuestions.list(bank.id))[0]?.questionTextAr).toBe(formula);
});

test('a question keeps them in its text and options, but not in an answer that students type', async () => {
  const bank = await api.questionBanks.create({ name: 'أسئلة' });
  await api.bankQuestions.create(bank.id, { questionType: 'mcq', questionTextAr: 'رمز الماء' });
  await api.bankQuestions.create(bank.id, { questionType: 'fill_blank', questionTextAr: 'رمز الماء' });
  await open(`/question-banks/${bank.id}`);
  const water = ['H<sub>2</sub>O', 'H2O'] as const;
  await page.getByLabel('نص السؤال (عربي)').first().click();
  await page.keyboard.press('End');
  await page.keyboard.type(' هو ');
  await paste('2H<sub>2</sub>O', '2H2O');
  await page.getByLabel('اختيار A').click();
  await paste(...water);
  await page.getByLabel('الإجابة الصح').click();
  await paste(...water);
  await expect
    .poll(() => api.bankQuestions.list(bank.id))
    .toMatchObject([
      { questionTextAr: 'رمز الماء هو \u200E2H₂O', options: [{ text: 'H₂O' }] },
      { correctAnswer: 'H2O' },
    ]);
});
