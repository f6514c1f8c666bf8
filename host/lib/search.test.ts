import { sql } from 'drizzle-orm';
import { afterAll, expect, test } from 'vitest';
import { fold, searcher } from '../../common/search.ts';
import { schema } from '../../db/client.ts';
import { startDatabase } from '../../tests/support/database.ts';
import { foundIn } from './search.ts';

const { db, stop } = await startDatabase();
afterAll(stop);

/** Searches, the texts that each finds, and texts that it doesn't. */
const CASES: [search: string, found: string[], passed?: string[]][] = [
  ['احمد', ['أحمد علي', 'أَحْمَد', 'أحمـــد', 'ا\u0654حمد'], ['محمد']],
  ['إسراء فؤاد', ['اسراء  فواد', 'اسراء\u00A0فؤاد حسن'], ['إسراء حسن']],
  ['هدي فاطمه', ['هدى فاطمة']],
  ['عبدالرحمن', ['عبد الرحمن', 'عبدالرّحمن']],
  ['عبد الرحمن', ['عبد الرحمن', 'عبدالرحمن']],
  ['امل', ['أمل'], ['إسلام لطفي']],
  ['مالك عبدالله', ['مالك كريم عبد الله', 'عبد الله مالك'], ['مالك كريم']],
  [' MONA  s', ['Mona Samir', 'mona s.'], ['Mona']],
  ...['abdelrahman', 'abd elrahman', 'Abdel-Rahman', 'abd el rahman'].map((typed): [string, string[]] => [
    typed,
    ['Omar Abd El Rahman', 'Omar Abdel Rahman', 'Abd El-Rahman', 'Abdelrahman', 'Abd-El-Rahman'],
  ]),
  ...['noureldin', 'nour eldin', 'Nour El-Din', 'nour el din'].map((typed): [string, string[]] => [
    typed,
    ['Noureldin', 'Nour Eldin', 'Nour El-Din', 'Nour El Din'],
  ]),
  ['elsayed', ['El Sayed', 'El-Sayed', 'Mona El’Sayed', 'Elsayed', 'Abdelsayed'], ['Wael Sayed']],
  ['el-sayed', ['El Sayed', 'Elsayed'], ['Wael Sayed']],
  ['abd elmasry', ['Abdallah Elmasry', 'Abdel Rahman El Masry'], ['Abdallah Samy']],
  ['elham', ['Elham Samy', 'El Hamy'], ['Abdel Hamid']],
  ['abdallah', ['Abd Allah', 'Abdallah'], ['Abdel Hamid']],
  ['ahmed', ['Ahmed Samy'], ['Abdallah Medhat']],
  ['-', ['El-Sayed', 'G-10'], ['El Sayed']],
  ['bk-2', ['BK-2026'], ['BK 2026']],
  ['rene', ['René', 'RENÉ']],
  ['الصف ٣', ['الصف 3', 'الصف ٣', 'الصف ۳'], ['الصف 2']],
  ['50%', ['خصم 50% للإخوة', '٥٠%'], ['500']],
  ['a_b', ['a_b'], ['aXb']],
  ['a.*(b)|[c]{2}^$\\d/+?', ['A.*(B)|[C]{2}^$\\D/+?'], ['ab', '7']],
  ['***:(?', ['***:(?'], ['x']],
  ['2024/25', ['ترم 2024/25'], ['2024']],
  ...[
    '01012345678',
    '+20 10 1234 5678',
    '0020 1012345678',
    '201012345678',
    '+2 010-1234-5678',
    '٠١٠١٢٣٤٥٦٧٨',
  ].map((number, _, spellings): [string, string[], string[]] => [
    `\u202A${number}\u202C`,
    [...spellings, '1012345678', 'منى 01555555555 1012345678'],
    ['01012345679', '01112345678'],
  ]),
  ['0101 23', ['+201012345678', '01555010123'], ['01212345678', '01110112345']],
  ['345 67', ['+20 10 1234 5678']],
  ['2010', ['دفعة ٢٠١٠', 'Batch 2010', '+201012345678'], ['Sat 10:00']],
  ['2014567', ['01012014567']],
  ['0541234567', ['+966541234567', '966 54 123 4567', '00966541234567'], ['01541234567', '+201541234567']],
  ['00966 50', ['+966 50 123 4567', '966501234567'], ['01596650123']],
  ['', ['', 'x']],
  ['x'.repeat(120), ['x'.repeat(100)], ['x']],
];

test.each(CASES)('lists and the database find the same for %j', async (search, found, passed = []) => {
  const texts = [...found, ...passed];
  const { fullName } = schema.students;
  const { rows } = await db.execute<{ fullName: string }>(
    sql`select full_name as "fullName" from unnest(${sql.param(texts)}::text[]) with ordinality students (full_name, place)
      where ${foundIn(search, fullName)} order by place`,
  );
  expect(rows.map(row => row.fullName)).toEqual(found);
  expect(texts.filter(text => searcher(search)(text))).toEqual(found);
});

test.each([
  ['عبد الله 0101234', 2],
  ['مالك عبد الله', 1],
  ['الصف 10', 0],
  ['2345678', 2],
  ['678 012', 0],
])('in a row whose fields are searched together, %s fits %i', (search, fit) => {
  expect(searcher(search)('مالك كريم عبد الله\n01012345678\n01298765432\nالصف 1')).toBe(fit);
});

test('a name is the same however it is typed', () => {
  expect(fold(' عبدالرحمن  مُصطفي ')).toBe(fold('عبد الرحمن مصطفى'));
  expect(fold('علا')).not.toBe(fold('علاء'));
});
