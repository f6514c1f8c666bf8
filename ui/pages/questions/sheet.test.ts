import { expect, test } from 'vitest';
import { createRandom, type Random } from '../../../local/sample/random.ts';
import { parseBulkMcq } from './bulk-mcq.ts';
import { plainSheet } from './sheet.ts';

const WORDS = {
  Cairo: 'القاهرة',
  Aswan: 'أسوان',
  Force: 'القوة',
  'Dr. Zewail': 'د. زويل',
  'The Nile': 'نهر النيل',
  Oxygen: 'غاز الأكسجين',
  'Half of it': 'نصف الكمية',
  Never: 'لا شيء مما سبق',
};
const ALPHABETS = ['أبجده', 'ابجد', 'أبتث', 'abcde', 'ABCDE'];

/** How a teacher writes all questions of his sheet. */
function drawStyle({ pick, chance }: Random) {
  const alphabet = chance(0.85) ? pick(ALPHABETS) : '';
  const perLine = alphabet ? pick([1, 1, 2, 5]) : 1;
  const isNumbered = chance(0.6);
  const sign = pick([')', '-', '.', ' )', '( )', '()', '/', '\u200F)']);
  const key = pick(['star', 'first star', 'tick', 'letter', 'words', 'list'] as const);
  return {
    alphabet,
    isLatin: /[a-z]/i.test(alphabet),
    isBilingual: alphabet === 'abcde' && chance(0.3),
    sign,
    number: isNumbered ? pick([') ', '- ', '. ']) : '',
    isDense: isNumbered && chance(0.4),
    key,
    perLine,
    // A lone blank doesn't tell which option a star is of, nor a dotted letter after a gap from a title.
    between: pick(['  ', '\t', ...(sign.endsWith(')') && key !== 'first star' ? [' '] : [])]),
    hasOwnOptions: perLine > 1 && sign.endsWith(')') && chance(0.4),
    hasHeading: isNumbered && chance(0.3),
  };
}
type Style = ReturnType<typeof drawStyle>;

/** The letters before its options, one left out or written twice now and then. */
function drawLetters({ int, chance }: Random, { alphabet, isBilingual }: Style) {
  const letters = [...(alphabet || 'abcd')].slice(0, int(3, 5));
  if (!alphabet || letters.length < 4) return letters;
  const place = int(1, letters.length - 1);
  if (chance(0.2)) return letters.toSpliced(place, 1);
  return !isBilingual && chance(0.2) ? letters.with(place, letters[place - 1] ?? '') : letters;
}

const inRows = (options: string[], { perLine, between }: Style) =>
  options.flatMap((_, i) => (i % perLine === 0 ? options.slice(i, i + perLine).join(between) : []));

function write(random: Random, style: Style, number: number) {
  const { alphabet, isLatin, isBilingual, sign, key, hasOwnOptions } = style;
  const { int, pick, chance, shuffle } = random;
  const letters = drawLetters(random, style);
  const words = shuffle(Object.entries(WORDS)).slice(0, letters.length);
  const right = int(0, letters.length - 1);
  // Now and then the key names a letter that no option has.
  const isMissing = (key === 'letter' || key === 'list') && chance(0.1);
  const letter = isMissing ? pick(isLatin || !alphabet ? ['f'] : ['و']) : (letters[right] ?? '');

  const labelled = (place: number, text: string) => {
    const mark = letters[place] ?? '';
    const label = sign.startsWith('(') ? sign.replace(/^\(( ?)/, `($1${mark}$1`) : mark + sign;
    const isRight = place === right;
    const before = isRight && key === 'first star' ? '* ' : '';
    const behind = isRight ? ({ star: ' *', tick: ' ✓' }[key as string] ?? '') : '';
    return `${before}${alphabet && `${label} `}${text}${behind}`;
  };
  const optionsOf = (language: 0 | 1) => words.map((pair, place) => labelled(place, pair[language]));
  const question = [`Question ${number}?`, `السؤال رقم ${number}؟`];
  const numbering = style.number && number + style.number;
  const answer = {
    letter: `${pick(['*', 'Answer', 'الإجابة'])}: ${letter}`,
    words: `الإجابة: ${words[right]?.[isLatin ? 0 : 1]}`,
  };
  const asked = numbering + question[isLatin ? 0 : 1];
  const options = optionsOf(isLatin ? 0 : 1);
  const rows = inRows(options, style).map((row, i) =>
    // Over two lines, as a narrow column breaks it.
    alphabet && row === options[i] && letters[i + 1] && letters[i + 1] !== letters[i] && chance(0.2)
      ? row.replace(/ (?=\S{3,}( [*✓])?$)/, '\n')
      : row,
  );
  const lines = [
    ...(isBilingual
      ? [asked, question[1], ...optionsOf(0).flatMap((line, place) => [line, optionsOf(1)[place]])]
      : hasOwnOptions
        ? [`${asked}  ${rows[0]}`, ...rows.slice(1)]
        : [asked, ...rows]),
    ...(key in answer ? [answer[key as keyof typeof answer]] : []),
  ];

  const isTwice = letters.filter(other => other === letter).length > 1;
  const isKnown = !isTwice || !(key === 'letter' || key === 'list');
  const told = words.map(([english, arabic], place) => {
    const text = isBilingual ? `${english}/${arabic}` : isLatin ? english : arabic;
    return isKnown && place === right ? `${text} *` : text;
  });
  return { lines, listed: `${number}- ${letter}`, told: isMissing ? undefined : told };
}

test('whatever letters, signs and keys a sheet is written with, the right words are right, or nothing is', () => {
  for (let seed = 1; seed <= 1000; seed++) {
    const random = createRandom(`sheet ${seed}`);
    const style = drawStyle(random);
    const questions = Array.from({ length: random.int(2, 5) }, (_, i) => write(random, style, i + 1));
    const heading = style.hasHeading ? 'امتحان الشهر\nالصف الأول\nاختر الإجابة\n\n' : '';
    const list =
      style.key === 'list' ? `\n\nالإجابات:\n${questions.map(({ listed }) => listed).join('\n')}` : '';
    const body = questions.map(({ lines }) => lines.join('\n')).join(style.isDense ? '\n' : '\n\n');
    const sheet = heading + body + list;

    const read = parseBulkMcq(plainSheet(sheet));
    const told = read.questions.map(({ options, correctAnswer }, i) =>
      options.map(({ key, text, textAr }) => {
        const words = [text, textAr].filter(Boolean).join('/');
        return !read.isGuessed[i] && key === correctAnswer ? `${words} *` : words;
      }),
    );
    const expected = questions.flatMap(question => (question.told ? [question.told] : []));
    expect(told.slice(style.hasHeading ? 1 : 0), `${seed}\n${sheet}`).toEqual(expected);
    expect(read.unanswerable).toHaveLength(questions.length - expected.length);
  }
});

test.for([
  ['Of a) x > 0  b) y > 0\nwhich holds?\nA. a\nB. both\nAnswer: B', [['a', 'both *']]],
  ['5) إذا كان:\nأ) س > 0\nب) ص > 0\nفأيهما صحيح؟\nأ) س\nب) كلاهما\nالإجابة: ب', [['س', 'كلاهما *']]],
  ['1) الشمس نجم\nأ) ✓ *\nب) ✗', [['✓ *', '✗']]],
  [
    'السؤال الأول\n(أ) اختر:\n1- عاصمة مصر\nأ) أسوان  ب) القاهرة\n2- أكبر قارة\nأ) آسيا  ب) أوروبا\n(ب) علل:\n1- المطر\nالإجابات: 1- ب 2- أ',
    [
      ['أسوان', 'القاهرة *'],
      ['آسيا *', 'أوروبا'],
    ],
  ],
] as const)('of %j only the options are options', ([sheet, expected]) => {
  const { questions, isGuessed } = parseBulkMcq(plainSheet(sheet));
  const told = questions.map(({ options, correctAnswer }, i) =>
    options.map(
      ({ key, text, textAr }) => `${text || textAr}${key === correctAnswer && !isGuessed[i] ? ' *' : ''}`,
    ),
  );
  expect(told).toEqual(expected);
});
