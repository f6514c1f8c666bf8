/*
 * Drives the exam and question bank screens in a browser and checks what they show against what
 * the api has stored. The tests share one page and one database from startScreens, so each makes
 * its own exam or bank, and a test that cuts or pauses the database resumes it before going on.
 * Typed text is saved without a click in many places, which is why stored values are polled
 * instead of read once.
 */
import { expect, test } from 'vitest';
import { schema } from '../../../db/client.ts';
import { startScreens } from '../../../tests/support/centre.ts';
import { downloadedCsv } from '../../../tests/support/download.ts';
import { isolated } from '../../shell/display/format.ts';

const { ground, api, make, page, open, button, row, choose } = await startScreens();

const PIXEL = Buffer.from('R0lGODlhAQABAAAAACwAAAAAAQABAAACAkQBADs=', 'base64');
const tab = (name: string) => page.getByRole('tab', { name });
/**
 * Places count from 1, as on the screen. A locator is looked up anew at each use, so after a
 * reorder the same place means another question.
 */
const card = (place: number) => page.locator('[data-q-id]').nth(place - 1);
const arabicText = (place: number) => card(place).getByLabel('نص السؤال (عربي)');
/**
 * The far closing date keeps the exam open. Fields in `scope` come last and replace these
 * defaults.
 */
const newExam = (scope = {}) =>
  api.exams.create({
    titleAr: 'امتحان',
    openAt: '2026-03-01T09:00Z',
    closeAt: '2099-03-09T09:00Z',
    ...scope,
  });

test('fifty pasted questions survive editing, reordering, a cut database and leaving in mid-word', async () => {
  await open('/exams');
  await button('امتحان جديد').first().click();
  await page.getByLabel('العنوان (عربي)').fill('شهر مارس');
  await button('إنشاء').click();
  await tab('الأسئلة').click();
  // The address of a new exam ends in its id, which is the way to it through the api.
  const id = page.url().split('/').at(-1) as string;
  const stored = async () => (await api.exams.get(id))?.questions ?? [];

  // Even blocks mark the right option with a star, odd ones name it on a line of its own. The odd
  // ones also carry a link inside a formula and an unclosed tag, which must not turn into real
  // elements.
  const blocks = Array.from({ length: 50 }, (_, i) =>
    i % 2 ? `Q${i} $\\href{https://x.example}{x}$ <b>\na) 1\nb) 2\n*: b` : `سؤال ${i} $x^2$\nأ) نعم*\nب) لا`,
  );
  await button('إلصاق مجموعة MCQs').click();
  await page.getByRole('dialog').getByRole('textbox').fill(blocks.join('\n\n'));
  // Closing the dialog with text in it must not lose the text: the next button goes back to
  // writing, and all fifty questions are still there to be added.
  await button('Close').click();
  await button('كمّل كتابة').click();
  await button('إضافة 50 سؤال').click();
  await page.getByRole('dialog').waitFor({ state: 'detached', timeout: 60_000 });
  await button('إلصاق مجموعة MCQs').and(page.locator(':focus')).waitFor(); // this scrolls to the end
  await card(1).scrollIntoViewIfNeeded();
  // count() doesn't wait, so the formula has to be drawn before the next line can prove that no
  // link or bold text came with it.
  await card(2).locator('.katex').waitFor();
  expect(await card(2).locator('a, p b').count()).toBe(0);

  await card(1).locator('[type=file]').setInputFiles({ name: 'a.gif', mimeType: 'image/gif', buffer: PIXEL });
  await card(1).locator('img').waitFor();
  await card(1).getByLabel('اختيار B').fill('أبداً');
  // This moves the first question to the second place, so from here on it is card 2 and index 1 in
  // the stored list.
  await card(1).locator('.reorder-handle').press('ArrowDown');
  // The picture, the changed option and the new place must all have been saved, though each was
  // changed right after the other.
  await expect
    .poll(async () => (await stored())[1])
    .toMatchObject({
      imagePath: expect.stringMatching(/\.gif$/),
      options: [
        { text: 'نعم', textAr: 'نعم' },
        { text: 'أبداً', textAr: 'أبداً' },
      ],
    });

  // An edit that couldn't be saved survives a visit to another tab, and is saved when the connection is back.
  ground.database.cut();
  await card(3).scrollIntoViewIfNeeded();
  await arabicText(3).fill('بدون قاعدة');
  // The save must have failed before the tab changes, or the test would not cover an unsaved edit.
  await page.locator('[data-sonner-toast][data-type=error]').waitFor();
  await tab('الإعدادات').click();
  await tab('الأسئلة').click();
  expect(await arabicText(3).inputValue()).toBe('بدون قاعدة');
  expect(await card(2).getByLabel('اختيار B').inputValue()).toBe('أبداً');
  // An enabled save button shows that the text is still waiting to be stored.
  await card(3).getByRole('button', { name: 'حفظ', exact: true, disabled: false }).waitFor();
  ground.database.resume();

  // The slower database makes it likelier that the page is left while a save is under way.
  ground.database.delay(20);
  await card(4).scrollIntoViewIfNeeded();
  await arabicText(4).pressSequentially('نص كلم');
  // Nothing waits between the last key and going back, so the half-written word has to be saved on
  // the way out.
  await button('رجوع').click();
  await page.getByRole('cell', { name: 'شهر مارس' }).click();
  await button('انشر').click();
  await button('اقفل الامتحان').waitFor();
  const questions = await stored();
  expect(questions).toHaveLength(50);
  // Indexes 2 and 3 are cards 3 and 4: the edit made without a database, and the one cut off by
  // leaving.
  expect(questions.slice(2, 4).map(row => row.questionTextAr)).toEqual(['بدون قاعدة', 'نص كلم']);
});

test('an exam is printed with the options of all its questions, and an open dialog once', async () => {
  const exam = await newExam();
  const texts = Array.from({ length: 9 }, (_, i) => `Q${i}`);
  for (const questionText of texts)
    await api.exams.addQuestion(exam.id, { questionType: 'mcq', questionText });
  await open(`/exams/${exam.id}`);
  await tab('الأسئلة').click();
  await card(9).waitFor();
  // The event is sent and the cards are counted in one synchronous step. Cards drawn any later
  // would be too late for a browser that prints as soon as its listeners return.
  const drawn = await page.evaluate(() => {
    window.dispatchEvent(new Event('beforeprint'));
    return document.querySelectorAll('.question-card').length;
  });
  expect(drawn).toBe(9);
  await button('إلصاق مجموعة MCQs').click();
  await page.getByRole('dialog').waitFor();
  // The word boundary keeps the `/Pages` entry of the PDF from being counted. Latin-1 gives one
  // character per byte, so the binary file can be searched as text.
  expect((await page.pdf()).toString('latin1').match(/\/Type \/Page\b/g)).toHaveLength(1);
  await button('إلغاء').click();
});

test('a published exam warns of a question that students get unfinished, and keeps the place of the warning', async () => {
  const exam = await newExam();
  await api.exams.addQuestion(exam.id, { questionType: 'essay', questionText: 'Why?' });
  await api.exams.publish(exam.id);
  await open(`/exams/${exam.id}`);
  const warning = page.getByText('الأسئلة الناقصة');
  await tab('الأسئلة').click();
  // The new question is empty, and students of a published exam get it at once, so the warning
  // counts 1.
  await button('إضافة سؤال').click();
  await warning.filter({ hasText: '(1)' }).waitFor();
  await tab('النتايج').click();
  await warning.waitFor();
  await tab('الأسئلة').click();
  await arabicText(2).fill('ليه؟');
  await card(2).getByLabel('اختيار A').fill('كده');
  await card(2).getByLabel('اختيار B').fill('أهو');
  await warning.waitFor({ state: 'hidden' });
  // An invisible element still has a box, which proves that the cards below haven't moved up.
  expect(await warning.boundingBox()).not.toBeNull();
  await tab('الإعدادات').click();
  // On the settings tab the warning is taken out of the layout, so there it has no box.
  await expect.poll(() => warning.boundingBox()).toBeNull();
});

test('colleagues whose exams look alike read whose each of them is', async () => {
  const { id: subjectId } = await make.subject();
  // Both groups have the same name and subject, which leaves the teacher as the sole difference.
  const groupOf = async (name: string) => {
    const { id: teacherId } = await make.teacher({ name });
    return make.group({ name: 'سبت 4', subjectId, teacherId });
  };
  const [hers, his] = [await groupOf('هدى'), await groupOf('كريم')];
  // These two agree in all that examsApart compares. The next two differ from them in title or in
  // having no group, so they keep their plain titles.
  for (const { id: groupId } of [hers, his]) await newExam({ titleAr: 'نوفمبر', subjectId, groupId });
  await newExam({ titleAr: 'ديسمبر', subjectId, groupId: his.id });
  const forAll = await newExam({ titleAr: 'نوفمبر', subjectId });
  await open('/exams');
  const titles = page.getByRole('row').locator('td:first-child p:first-child');
  const [ofHers, ofHis] = ['هدى', 'كريم'].map(name => `نوفمبر · ${isolated(name)}`) as [string, string];
  // The list can hold exams of other tests too, so it is enough that these four titles are among
  // them.
  await expect
    .poll(() => titles.allInnerTexts())
    .toEqual(expect.arrayContaining([ofHers, ofHis, 'ديسمبر', 'نوفمبر']));
  await choose(row(ofHers), 'حذف');
  await page.getByRole('alertdialog').getByText(ofHers).waitFor();
  await button('إلغاء').click();
  await row(ofHis).click();
  await page.getByText(/سبت 4 · .*كريم/).waitFor();
  const writer = (await api.exams.get(forAll.id))?.teacherName;
  // Without this check, a missing name would make the last line look for the word "undefined".
  expect(writer).toBeTruthy();
  await open(`/exams/${forAll.id}`);
  await page.getByText(`كل المجموعات · ${writer}`).waitFor();
});

test('a question is written with the keys alone, and a blank in an option leaves the right answer alone', async () => {
  const exam = await newExam();
  await open(`/exams/${exam.id}`);
  await tab('الأسئلة').click();
  await button('إضافة سؤال').click();
  // The focus goes to the new question's text by itself, so typing can start without a click.
  await arabicText(1).and(page.locator(':focus')).waitFor();
  // The first text is the question and the other four are its options. Each Tab leads to the next
  // field, and two options contain a space, which must be typed as a space and not choose an
  // answer.
  for (const text of ['أنهي معدن سائل؟', 'حديد', 'نحاس أحمر', 'زئبق', 'فضة نقية']) {
    await page.keyboard.type(text);
    await page.keyboard.press('Tab');
  }
  await button('A').and(page.locator(':focus')).waitFor();
  // From A, two steps down lead to C, and Space chooses it. Shift+Tab returns to the last option,
  // where tabbing in selects the text, so the next word replaces it.
  for (const key of ['ArrowDown', 'ArrowDown', 'Space', 'Shift+Tab']) await page.keyboard.press(key);
  await page.keyboard.type('ذهب');
  await expect
    .poll(async () => (await api.exams.get(exam.id))?.questions)
    .toMatchObject([
      {
        questionTextAr: 'أنهي معدن سائل؟',
        correctAnswer: 'c',
        options: [{ text: 'حديد' }, { text: 'نحاس أحمر' }, { text: 'زئبق' }, { text: 'ذهب' }],
      },
    ]);
});

test('of a long list the cards in sight are drawn, and those in use; one is dragged onto another', async () => {
  const bank = await api.questionBanks.create({ name: 'طويل' });
  const { ids } = await api.bankQuestions.bulkCreate(
    bank.id,
    Array.from({ length: 60 }, (_, i) => ({ questionType: 'essay', questionTextAr: `سؤال ${i + 1}` })),
  );
  const stored = () => api.bankQuestions.list(bank.id);
  await open(`/question-banks/${bank.id}`);
  await arabicText(2).waitFor();

  // A card whose edit could not be saved counts as in use. It must stay drawn even when it is far
  // out of sight.
  ground.database.cut();
  await arabicText(1).fill('لم يُحفظ');
  await page.locator('[data-sonner-toast][data-type=error]').waitFor();
  await card(60).scrollIntoViewIfNeeded();
  expect(await arabicText(60).inputValue()).toBe('سؤال 60');
  // Card 2 has nothing unsaved, so it is removed. Its place remains, or card(60) could not be
  // found by counting.
  await arabicText(2).waitFor({ state: 'detached' });
  expect(await arabicText(1).inputValue()).toBe('لم يُحفظ');
  ground.database.resume();

  await card(60).locator('.reorder-handle').dragTo(arabicText(59));
  // The ids count from 0: the card dragged from place 60 is ids[59], and it now stands before
  // ids[58].
  await expect.poll(async () => (await stored()).slice(58).map(({ id }) => id)).toEqual([ids[59], ids[58]]);
  expect(await arabicText(60).inputValue()).toBe('سؤال 59');
  await button('رجوع').click();
  // The text that failed to save earlier must have reached the database once the page is left.
  await expect.poll(async () => (await stored())[0]?.questionTextAr).toBe('لم يُحفظ');
});

test('a bank is written and pulled into an exam, whose full group outlasts a save of its settings', async () => {
  // An inactive group might be missing from a list of groups to choose from, yet this exam already
  // belongs to it.
  const group = await make.group({ status: 'inactive', capacity: 1, name: 'مجموعة مكتملة' });
  const exam = await newExam({ subjectId: group.subjectId, groupId: group.id });
  await open('/question-banks');
  await button('بنك جديد').first().click();
  await page.getByLabel('الاسم (عربي)').fill('الكهربية');
  await button('إضافة سؤال').click();
  await card(1).getByText('ناقص').waitFor();
  await card(1).getByRole('combobox').click();
  await page.getByRole('option', { name: 'صح / غلط' }).click();
  await arabicText(1).fill('النحاس موصل');
  await card(1).locator('.lucide-copy').click();
  expect(await arabicText(2).inputValue()).toBe('النحاس موصل');

  // A change after the # alone doesn't reload the page, so the app goes on with what it has in
  // memory.
  await page.goto(page.url().replace(/#.*/, `#/exams/${exam.id}`));
  await tab('الأسئلة').click();
  await button('إضافة من بنك').click();
  await button('الكهربية').waitFor();
  await tab('عيّنة عشوائية').click();
  await button('إضافة 2 عشوائي').click();
  await card(2).waitFor();

  const [bank] = await api.questionBanks.list();
  // With a third question in the bank, the dialog has two that the exam already has and one that
  // is new.
  await api.bankQuestions.create(bank?.id ?? '', { questionType: 'true_false', questionText: 'New' });
  await button('إضافة من بنك').click();
  // nth(1) waits for the second mark, so both questions pulled in before are recognised.
  await page.getByText('في الامتحان بالفعل').nth(1).waitFor();
  await button('تحديد الكل').click();
  // Selecting all must skip the two that are already in the exam, which leaves 1 to add.
  await button('إضافة 1 سؤال').waitFor();
  await button('إلغاء').click();

  await tab('الإعدادات').click();
  // The exam's own group must be shown although it is inactive, so that saving the settings keeps
  // it.
  await page.getByRole('combobox').filter({ hasText: 'مجموعة مكتملة' }).waitFor();
  // Seven marks don't divide evenly over two questions. They become 3 and 4, as the last check
  // expects.
  await page.getByLabel('إجمالي الدرجات').fill('7');
  // The question cards are shown before the new marks are loaded.
  ground.database.pause();
  await button('حفظ').click();
  await tab('الأسئلة').click();
  await arabicText(2).waitFor();
  ground.database.resume();
  // The card was already on the screen with its old marks when the save went through, so its field
  // has to take over the new 4.
  await expect.poll(() => card(2).locator('header input').inputValue()).toBe('4');
  await expect
    .poll(() => api.exams.get(exam.id))
    .toMatchObject({ groupId: group.id, questions: [{ marks: 3 }, { marks: 4 }] });
});

test('why an exam is not published, and a question not taken from its bank, is told in Arabic', async () => {
  const exam = await newExam();
  // The pass mark is already too high here, but the missing question is what the first try to
  // publish reports.
  await api.exams.update(exam.id, { passingMarks: 50 });
  const bank = await api.questionBanks.create({ name: 'ناقص' });
  await api.bankQuestions.create(bank.id, { questionType: 'fill_blank', questionText: 'Q' });
  await open(`/exams/${exam.id}`);
  await button('انشر').click();
  await page.getByText('ضيف سؤال واحد على الأقل').waitFor();

  await tab('الأسئلة').click();
  await button('إضافة من بنك').click();
  await button('ناقص').click();
  await page.getByRole('checkbox', { name: /^Q / }).click();
  await button('إضافة 1 سؤال').click();
  // The number is the question's place among those chosen in the dialog, not its place in the bank
  // or exam.
  await page.getByText('السؤال 1 من اللي اخترتهم: الإجابة الصح مش مكتوبة').waitFor();

  // Five essays give a total of 5, too little for the pass mark of 50. Four of them have no text,
  // which matters further down.
  for (const questionText of ['Q', '', '', '', '']) {
    await api.exams.addQuestion(exam.id, { questionType: 'essay', questionText });
  }
  await button('إلغاء').click();
  await button('انشر').click();
  await page.getByText('درجة النجاح 50، والامتحان كله من 5 بس. قلّلها الأول.').waitFor();
  await api.exams.update(exam.id, { passingMarks: 5 });
  // The keys follow the position: the first text gets a, the second b, the third c.
  const optionsOf = (...texts: string[]) =>
    texts.map((text, i) => ({ key: 'abc'.charAt(i), text, textAr: null }));
  // The right answer b reads the same as c, so a student could choose the right text and still be
  // marked wrong. This is question 6, and it is reported although 2 to 5 are still blank.
  const choice = await api.exams.addQuestion(exam.id, {
    questionType: 'mcq',
    questionText: 'Q',
    options: optionsOf('go', 'went', 'went'),
    correctAnswer: 'b',
  });
  await button('انشر').click();
  await page.getByText('سؤال 6: الإجابة الصح مكتوبة في اختيارين').waitFor();
  // A difference in capitals is enough to make two options distinct, so now the blank questions
  // are what is left.
  await api.exams.updateQuestion(choice.id, { options: optionsOf('go', 'Went', 'went') });
  await button('انشر').click();
  // Questions 2 to 5 are unfinished: the message spells out three of them and counts the last as
  // one more.
  await page.getByText(/ناقصة \(4\)\. سؤال 2: نص السؤال ناقص • سؤال 3: .+ • و1 كمان$/).waitFor();
});

test('a no leads back to the row, and a deletion without the database stays for the next try', async () => {
  const exam = await newExam();
  await open('/exams');
  await choose(row(exam.slug), 'حذف');
  const yes = page.getByRole('alertdialog').getByRole('button', { name: 'حذف' });
  // The focus starts on the button that deletes. After Escape it must return to the menu button of
  // the same row, so that somebody using the keyboard doesn't lose their place.
  await yes.and(page.locator(':focus')).waitFor();
  await page.keyboard.press('Escape');
  await row(exam.slug).getByRole('button', { name: 'إجراءات' }).and(page.locator(':focus')).waitFor();
  await choose(row(exam.slug), 'حذف');
  ground.database.cut();
  await yes.click();
  // The database is resumed even if the message doesn't come, so that a failure here doesn't
  // spread to later tests.
  await page.getByText('خطأ في الاتصال').waitFor().finally(ground.database.resume);
  // The question is still open after the failed try, so the same button works again.
  await yes.click();
  await row(exam.slug).waitFor({ state: 'detached' });
  await expect.poll(() => api.exams.get(exam.id)).toBeNull();
});

test('an exam is not published over a date that means nothing, wherever it was typed', async () => {
  const exam = await newExam();
  await open(`/exams/${exam.id}`);
  const opens = page.getByLabel('ميعاد الفتح');
  // February has no 31st, so this text can't become a date.
  await opens.fill('31/2');
  // The field is out of sight when the exam is published. The publish button has to lead back to
  // it and put the focus there.
  await tab('الأسئلة').click();
  await button('انشر').click();
  await opens.and(page.locator('[aria-invalid=true]:focus')).waitFor();
  // The day comes first: 2/3/2026 is the second of March.
  await opens.fill('2/3/2026');
  await button('حفظ').click();
  await expect.poll(async () => (await api.exams.get(exam.id))?.openAt.toISOString()).toMatch(/^2026-03-02/);
});

test('a new exam opens at 8 in the evening, though its form suggests the morning', async () => {
  await open('/exams');
  await button('امتحان جديد').first().click();
  const opens = page.getByLabel('الساعة').first();
  // A bare 8 or 9 is taken as evening, while 10 stays in the morning. The time is completed when
  // the field is left, hence the Tab.
  for (const [typed, time] of [
    ['8', '20:00'],
    ['9', '21:00'],
    ['10', '10:00'],
  ] as const) {
    await opens.fill(typed);
    await opens.press('Tab');
    expect(await opens.inputValue()).toBe(time);
  }
});

test('an exam can end in the morning, and once it is published, it is extended', async () => {
  const exam = await newExam({ openAt: '2099-03-09T06:00Z', closeAt: '2099-03-09T18:00Z' });
  await api.exams.addQuestion(exam.id, { questionType: 'essay', questionText: 'Why?' });
  await open(`/exams/${exam.id}`);
  const closes = page.getByLabel('الساعة').last();
  async function retype(time: string) {
    await closes.fill(time);
    await closes.press('Tab');
    return closes.inputValue();
  }
  // While the exam is a draft, an end before noon is kept as typed.
  expect(await retype('11:30')).toBe('11:30');
  expect(await retype('21:00')).toBe('21:00');
  await button('انشر').click();
  await button('اقفل الامتحان').waitFor();
  // The published exam ends at 21:00. Of the two readings of 9:30, the evening one lies after that
  // end, so it becomes 21:30.
  expect(await retype('9:30')).toBe('21:30');
});

test('a published exam keeps to the morning it was stored with, and can’t be closed hours ago', async () => {
  // A date and time without a zone is local time, so the form shows 9 in the morning in whatever
  // zone the test runs.
  const exam = await newExam({ openAt: new Date('2026-03-01T09:00').toISOString() });
  await api.exams.addQuestion(exam.id, { questionType: 'essay', questionText: 'Why?' });
  await api.exams.publish(exam.id);
  await open(`/exams/${exam.id}`);
  const opens = page.getByLabel('الساعة').first();
  await opens.fill('8:30');
  await opens.press('Tab');
  // In a new exam a bare 8 means the evening. Here the stored opening is in the morning, so 8:30
  // stays there.
  expect(await opens.inputValue()).toBe('08:30');

  const closes = page.getByLabel('ميعاد القفل');
  await closes.fill('2/3/2026');
  await button('حفظ').click();
  await page.getByText('ميعاد قفل الامتحان عدّى').waitFor();
  await closes.fill('2/3/2098');
  await button('حفظ').click();
  // The refused date must not block the next one: a closing date in the future is saved from the
  // same form.
  await expect.poll(async () => (await api.exams.get(exam.id))?.closeAt.getFullYear()).toBe(2098);

  // The exam is closed through the api, so the page is opened again. A later closing date must
  // then be refused, since it can't bring a closed exam back.
  await api.exams.close(exam.id);
  await open(`/exams/${exam.id}`);
  await closes.fill('2/3/2099');
  await button('حفظ').click();
  await page.getByText('مش بيتفتح تاني').waitFor();
});

test('an essay is graded within its marks, exported with what came since, and cleared for a retake', async () => {
  // Grades belong to the academic vertical, and both the fail check and the exported line below
  // depend on them.
  await ground.database.query(`update tenants set vertical = 'academic'`);
  const exam = await newExam();
  const essay = await api.exams.addQuestion(exam.id, {
    questionType: 'essay',
    questionText: 'Why?',
    marks: 5,
  });
  // The paper is written straight to the database, as handed in with a score of 0 and an essay
  // still to mark.
  const handIn = async (fullName: string) =>
    make.row(schema.examAttempts, {
      examId: exam.id,
      studentId: (await make.student({ fullName })).id,
      sessionToken: fullName,
      totalMarks: 5,
      status: 'submitted',
      score: 0,
      needsManualGrading: true,
      answers: { [essay.id]: 'لأن' },
    });
  await handIn('منى علي');
  await open(`/exams/${exam.id}`);
  await tab('النتايج').click();
  await page.getByText('محتاج مراجعة').waitFor();
  // 0 of 5 would be a fail, but a paper that isn't fully marked gets no grade yet.
  expect(await row('منى علي').getByText('راسب').count()).toBe(0);
  await button('عرض').click();
  // An empty grade and one above the 5 marks are refused, each with its own message. The half mark
  // is accepted.
  for (const [grade, told] of [
    ['', 'ضع درجة لسؤال 1'],
    ['5.5', 'الدرجة لازم بين 0 و5'],
    ['2.5', 'تم حفظ درجات'],
  ] as const) {
    await page.getByLabel('الدرجة الممنوحة').fill(grade);
    await page.getByLabel('الدرجة الممنوحة').press('Enter');
    await page.getByText(told).waitFor();
  }
  await page.getByRole('cell', { name: '2.5 / 5' }).waitFor();
  // This paper comes in after the page has loaded its results. The export must contain it all the
  // same.
  await handIn('هند سمير');
  const { name, lines } = await downloadedCsv(page.getByRole('button', { name: 'CSV' }));
  expect(name).toBe(`exam-${exam.slug}-results.csv`);
  expect(lines.map(line => line.split(',')[0])).toContain('هند سمير');
  // The order is name, score, grade, total, status and time, with an empty last field. 2.5 of 5 is
  // half the marks and already a pass.
  expect(lines.find(line => line.startsWith('منى'))).toMatch(
    /^منى علي,2\.5,مقبول,5,تم التسليم,\d{4}-\d\d-\d\d \d\d:\d\d,$/,
  );
  await row('هند سمير').waitFor();
  await row('منى علي').getByRole('button', { name: 'إعادة' }).click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'إعادة' }).click();
  await row('منى علي').waitFor({ state: 'detached' });
});

test('over a hundred papers have pages and a search, and keep their places while they are marked and others come in', async () => {
  const exam = await newExam();
  const question = { questionType: 'essay', questionText: 'Why?', marks: 5 } as const;
  await api.exams.addQuestion(exam.id, question);
  // A paper without a time of submission counts as still in progress.
  const start = async (fullName: string, submittedAt?: Date) =>
    make.row(schema.examAttempts, {
      examId: exam.id,
      studentId: (await make.student({ fullName })).id,
      sessionToken: fullName,
      totalMarks: 5,
      status: submittedAt ? 'submitted' : 'in_progress',
      submittedAt,
      needsManualGrading: true,
    });
  // This makes 101 papers, one more than fits a page. Date carries minutes above 59 over into the
  // next hour, so each paper is later than the one before.
  for (let minute = 0; minute <= 100; minute++)
    await start(`طالب رقم ${minute}`, new Date(2026, 2, 1, 9, minute));
  await open(`/exams/${exam.id}`);
  await tab('النتايج').click();
  const papers = page.getByRole('row').filter({ has: button('عرض') });
  // The latest come first, so number 100 leads and number 1 ends the first page, with number 0
  // left for the second. Without the exact match, 10 and 100 would fit as well.
  await papers.last().getByText('طالب رقم 1', { exact: true }).waitFor();
  expect(await papers.count()).toBe(100);

  // Another paper arrives while the list is open. Opening, marking and saving number 99 must still
  // leave it in second place.
  await start('منى سمير');
  await papers.nth(1).getByRole('button', { name: 'عرض' }).click();
  await page.getByLabel('الدرجة الممنوحة').fill('4');
  await page.keyboard.press('ArrowDown'); // takes nothing off
  await button('حفظ الدرجات').click();
  await papers.nth(1).getByText('4 / 5').waitFor();
  expect(await papers.nth(1).innerText()).toContain('طالب رقم 99');
  await button('التالي').click();
  // A paper that isn't handed in yet comes after all the others, so it ends the second page.
  await papers.last().getByText('منى سمير').waitFor();

  const search = page.getByPlaceholder('ابحث عن طالب...');
  for (const name of ['منى سمير', 'طالب رقم 99']) {
    await search.fill(name);
    // Waiting for a single row makes sure that the search has taken effect before a paper is
    // deleted.
    await expect.poll(() => papers.count()).toBe(1);
    await row(name).getByRole('button', { name: 'إعادة' }).click();
    await page.getByRole('alertdialog').getByRole('button', { name: 'إعادة' }).click();
    await page.getByText('لا توجد نتائج').waitFor();
  }
  await search.fill('');
  // Of 102 papers two have been deleted, so the remaining 100 fit on one page.
  await expect.poll(() => papers.count()).toBe(100);
  const { lines } = await downloadedCsv(page.getByRole('button', { name: 'CSV' }));
  // The export has a header line and the 100 papers, not just what the page or an earlier search
  // showed.
  expect(lines).toHaveLength(101);
});

test('of two children with one name, the question before a retake says whose paper it deletes', async () => {
  const exam = await newExam();
  // The names are the same, so the parent's phone number is what tells the two students apart.
  for (const parentPhone of ['01012345678', '01112345678']) {
    const { id: studentId } = await make.student({ fullName: 'أحمد محمد', parentPhone });
    const paper = { examId: exam.id, studentId, sessionToken: parentPhone, totalMarks: 5 };
    await make.row(schema.examAttempts, paper);
  }
  await open(`/exams/${exam.id}`);
  await tab('النتايج').click();
  await row('01112345678').getByRole('button', { name: 'إعادة' }).click();
  // The number must be part of the dialog's accessible name, so that it is read out together with
  // the question.
  await page.getByRole('alertdialog', { name: '01112345678' }).waitFor();
});
