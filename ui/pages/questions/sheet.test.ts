import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { createRandom, type Random } from '../../../local/sample/random.ts';
import { parseBulkMcq } from './sheet.ts';

/** A question becomes "1) Capital? = Tanta | Cairo *", and a skipped text "– Unit 5". */
const told = (sheet: string) =>
  parseBulkMcq(sheet).blocks.map(({ source, question, isMarked }) => {
    if (!question) return `– ${source.split('\n')[0]}`;
    const { questionText, questionTextAr, options, correctAnswer } = question;
    const asked = [questionText, questionTextAr].flatMap(text => text?.split('\n') ?? []);
    const choices = options.map(({ key, text, textAr }) => {
      const words = [...new Set([text, textAr])].filter(Boolean).join('/');
      return isMarked && key === correctAnswer ? `${words} *` : words;
    });
    return `${asked.join(' / ')} = ${choices.join(' | ')}`;
  });

const SHEETS = readFileSync(new URL('sheets.txt', import.meta.url), 'utf8')
  .split(/^### /m)
  .slice(1)
  .map(entry => {
    const [sheet = '', expected = ''] = entry.trimEnd().split('\n---\n');
    const [name = '', ...lines] = sheet.split('\n');
    return { name, text: lines.join('\n'), expected };
  });

test.each(SHEETS)('$name', ({ text, expected }) => {
  expect(told(text)).toEqual(expected.split('\n'));
  expect(told(text.replaceAll('\n', '\r\n'))).toEqual(expected.split('\n'));
});

test('a true/false question at the top leaves every later answer with its question', () => {
  const asked = ['b', 'a', 'b'].map(answer => `Which?\na) one\nb) two\nAnswer: ${answer}`);
  const { questions } = parseBulkMcq(`The Earth is flat.\nAnswer: F\n${asked.join('\n')}`);
  expect(questions.map(({ correctAnswer }) => correctAnswer)).toEqual(['b', 'a', 'b']);
});

test('marks below an empty line belong to the question above, unless they stand with a text of their own', () => {
  const marksBelow = (below: string) =>
    parseBulkMcq(`Heavier?\na) iron *\nb) wood\n\n${below}`).questions.map(({ marks }) => marks);
  expect(marksBelow('marks: 2')).toEqual([2]);
  expect(marksBelow('Explain gravity.\nmarks: 5')).toEqual([1]);
});

const WORDS = {
  Cairo: 'القاهرة',
  Aswan: 'أسوان',
  Force: 'القوة',
  'Dr. Zewail': 'أحمد زويل',
  'The Nile': 'نهر النيل',
  'Half of it': 'نصف الكمية',
  Never: 'لا شيء مما سبق',
};

/** The style in which a teacher writes all questions of a sheet. */
function drawStyle({ pick, chance }: Random) {
  const letters = pick(['أبجده', 'ابجد', 'أبتث', 'abcde', 'ABCDE', '']);
  const isNumbered = letters !== '' && chance(0.6);
  const keys = ['star', 'first star', 'tick', 'letter', 'letter and words', 'letter above'] as const;
  return {
    letters,
    language: /[a-z]/i.test(letters) ? 0 : 1,
    sign: pick([')', '-', '.', ' )', '( )', '()', '/', 'ـ', '\u200F)']),
    number: isNumbered ? pick([') ', '- ', '. ']) : '',
    perLine: letters ? pick([1, 1, 2, 5]) : 1,
    between: pick([' ', '   ', '\t']),
    key: pick(letters ? [...keys, 'letter below an explanation' as const] : keys),
    gap: letters ? pick(['\n', '\n\n']) : '\n\n',
    gapAboveAnswer: pick(['', '\n']),
  };
}

function write({ int, chance, shuffle }: Random, style: ReturnType<typeof drawStyle>, number: number) {
  const { letters, language, sign, key, perLine, gapAboveAnswer } = style;
  const words = shuffle(Object.entries(WORDS)).slice(0, int(3, letters.length || 5));
  const right = int(0, words.length - 1);
  // Now and then a letter is written twice.
  const twice = perLine === 1 && chance(0.1) ? int(2, words.length - 1) : -1;
  const labelOf = (place: number) => {
    const letter = letters[place === twice ? place - 1 : place];
    return letter
      ? `${sign.startsWith('(') ? sign.replace(/^\(( ?)/, `($1${letter}$1`) : letter + sign} `
      : '';
  };
  const options = words.map((pair, place) => {
    const mark = place === right ? { star: ' *', tick: ' ✓', 'first star': '*' }[key as string] : undefined;
    const text = labelOf(place) + pair[language];
    return key === 'first star' ? `${mark ?? ''}${text}` : text + (mark ?? '');
  });
  const answer = letters[right] ?? 'abcde'[right];
  const asked = (style.number && number + style.number) + ['Which one?', 'أي واحدة؟'][language];
  const rows = options.flatMap((_, i) =>
    i % perLine === 0 ? options.slice(i, i + perLine).join(style.between) : [],
  );
  const explanation = 'Explanation: it is so.';
  const said = {
    letter: [`${gapAboveAnswer}الإجابة: ${answer}`],
    'letter and words': [`${gapAboveAnswer}Correct answer: ${answer}) ${words[right]?.[language]}`],
    'letter below an explanation': [explanation, `**Answer:** ${answer}`],
  };
  const above = key === 'letter above' ? [`Answer: ${answer}`] : [];
  const choices = words.map((pair, place) => pair[language] + (place === right ? ' *' : ''));
  const told = letters && twice > 0 ? `– ${above[0] ?? asked}` : `${asked} = ${choices.join(' | ')}`;
  return {
    lines: [...above, asked, ...rows, ...(said[key as keyof typeof said] ?? [])],
    told: key === 'letter below an explanation' ? [told, `– ${explanation}`] : [told],
  };
}

test('whatever letters, signs and keys a sheet is written with, the right words are right', () => {
  for (let seed = 1; seed <= 1000; seed++) {
    const random = createRandom(`sheet ${seed}`);
    const style = drawStyle(random);
    const questions = Array.from({ length: random.int(2, 5) }, (_, i) => write(random, style, i + 1));
    const sheet = questions.map(({ lines }) => lines.join('\n')).join(style.gap);
    expect(told(sheet), `${seed}\n${sheet}`).toEqual(questions.flatMap(question => question.told));
  }
});

test('after a slip in a sheet, no wrong option is marked', () => {
  for (let seed = 1; seed <= 3000; seed++) {
    const { int, pick } = createRandom(`slip ${seed}`);
    const [letters, sign, hasStar] = [
      pick(['أبجد', 'abcd']),
      pick([')', '-', '.', '/']),
      pick([true, false]),
    ];
    const lines = Array.from({ length: int(1, 3) }, () => int(0, 3)).flatMap(right => [
      'Which one?',
      ...Array.from(letters, (letter, i) => `${letter}${sign} ${i === right ? 'right' : 'wrong'}`),
      ...(hasStar ? [] : [`Answer: ${letters[right]}`]),
    ]);
    const marked = hasStar ? lines.map(line => line.replace(/right$/, 'right *')) : lines;
    const at = int(0, marked.length - 2);
    const [line = '', next = ''] = marked.slice(at);
    const slip = pick([[next], [`${line}   ${next}`], [next, line], [line, '', next], [line.slice(3), next]]);
    const sheet = marked.toSpliced(at, 2, ...slip).join('\n');
    expect(told(sheet).join('\n'), sheet).not.toMatch(/(^|[=|] )(?![^|\n]*right)[^|\n]*wrong \*/m);
  }
});
