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

/** "question|Arabic question|key=text/Arabic text,…|answer|marks" for each, then how many were skipped and unmarked. */
function read(sheet: string) {
  const { questions, skipped, unmarked } = parseBulkMcq(sheet);
  const lines = questions.map(({ questionText, questionTextAr, options, correctAnswer, marks }) => {
    const choices = options.map(
      ({ key, text, textAr }) => `${key}=${text === textAr ? '' : text}/${textAr ?? ''}`,
    );
    return [questionText, questionTextAr, choices, correctAnswer, marks].join('|');
  });
  return [...lines, skipped, unmarked];
}

const LIST = 'Q\n*\nb\nc\nd\ne\nf\ng\nh\ni\nj\nk *';

test.each<[string, string, (string | number)[]]>([
  ['a line of spaces', 'Q\na) 1\nb) 2\n \t\nR\na) 3\nb) 4', ['Q||a=1/,b=2/|a|1', 'R||a=3/,b=4/|a|1', 0, 2]],
  [
    'capitals',
    'Q\nA) 1\nB) 2\nANSWER : B\n\nR\na)1\nb)2\n*:B',
    ['Q||a=1/,b=2/|b|1', 'R||a=1/,b=2/|b|1', 0, 0],
  ],
  ['marks', 'Q\nmarks: 2.5\na) 1\nb) 2\n*: a\nmarks: 3\nMark:0', ['Q\nmarks: 2.5||a=1/,b=2/|a|1', 0, 0]],
  ['a letter that no option has', 'Q\ng) 0\na) 1\nb) 2\n*: b', ['Q\ng) 0||a=1/,b=2/|b|1', 0, 0]],
  ['no letters', 'Q\nx\ny\n\nR\nx', ['Q||a=x/,b=y/|a|1', 1, 1]],
  ['too many lines', LIST, ['Q||b=b/,c=c/,d=d/,e=e/,f=f/,g=g/,h=h/,i=i/,j=j/|b|1', 0, 1]],
  ['an answer that is none', 'Q\na) 1\nb) 2\n*: e\n\nR\na) 1\nb) 2', ['R||a=1/,b=2/|a|1', 1, 1]],
  ['both languages', 'Q\nس\na) 1\na) واحد\nb) 2\nb) ٢\n*: b', ['Q|س|a=1/واحد,b=2/٢|b|1', 0, 0]],
  ['a letter twice in one language', 'Q\na) 1\nb) 2\nb) 3\n*: b', [1, 0]],
  ['a star, and text below the options', 'Q\na) 1\nb) 2 *\nIt is 2.', ['Q||a=1/,b=2/|b|1', 1, 0]],
  ['options in any order', 'Q\nd- 4\na) 1\nb. 2\n*: d', ['Q||d=4/,a=1/,b=2/|d|1', 0, 0]],
  [
    'colons',
    'Q\na: 1\nb: 2\n*: b\n\nA: Hi!\nB: …\na) Hi!\nb) Bye! *',
    ['Q||a=1/,b=2/|b|1', 'A: Hi!\nB: …||a=Hi!/,b=Bye!/|b|1', 0, 0],
  ],
  [
    'letters in some questions',
    'Q\na) 1\nb) 2 *\n\nR\nx *\ny\nz *\n*: a\n\nUnit 2\nRead this.\nThen answer.',
    ['Q||a=1/,b=2/|b|1', 'R||a=x/,b=y/,c=z/|c|1', 1, 0],
  ],
  [
    'answers above and further below',
    '*: b\nmarks: 2\nQ\na) 1\nb) 2\n\nR\na) 1\nb) 2\n\nIt is 2.\n\n**Answer: b**',
    ['Q||a=1/,b=2/|b|2', 'R||a=1/,b=2/|b|1', 1, 0],
  ],
  [
    'an empty line above each answer, in place of below it',
    'Q\na) 1\nb) 2\n\n*: b\nmarks: 2\nR\na) 1\nb) 2\n\nmarks: 3\n*: a\nS\na) 1\nb) 2\n\n*: b',
    ['Q||a=1/,b=2/|b|2', 'R||a=1/,b=2/|a|3', 'S||a=1/,b=2/|b|1', 0, 0],
  ],
  [
    'answers above its questions, one of which has none',
    '*: b\nQ\na) 1\nb) 2\n\nR\na) 1\nb) 2\n\n*: b\nS\na) 1\nb) 2',
    ['Q||a=1/,b=2/|b|1', 'R||a=1/,b=2/|a|1', 'S||a=1/,b=2/|b|1', 0, 1],
  ],
  [
    'questions that are not read above answers',
    'Q\na) 1\nb) 2\n*: b\n\nIs it so?\n*: a\n\nR\na) 1\nb) 2\n\n3) Is it so?\n*: b\n\nS\n1) x\n2) y\n\n*: b',
    ['Q||a=1/,b=2/|b|1', 'R||a=1/,b=2/|a|1', 3, 1],
  ],
])('a paste with %s', (_, sheet, expected) => {
  expect(read(sheet)).toEqual(expected);
});

test.each<[string, string, (string | number)[]]>([
  [
    'both languages, an answer and marks',
    'What is 2+2?\nكم 2+2؟\na) 3\na) ٣\nb) 4\nb) ٤\n*: b\nmarks: 2\n\nEgypt?\na) Tanta\nb) Cairo\nANSWER:B\nmarks: 0',
    ['What is 2+2?|كم 2+2؟|a=3/٣,b=4/٤|b|2', 'Egypt?||a=Tanta/,b=Cairo/|b|1', 0, 0],
  ],
  ['a lone star', 'س\nx\n*\nنعم*', ['|س|a=x/,c=/نعم|c|1', 0, 0]],
  [
    'stars before and behind the letter',
    'Q\n* a) 1\nb) 2\n\nR\na) 1\nB)*2',
    ['Q||a=1/,b=2/|a|1', 'R||a=1/,b=2/|b|1', 0, 0],
  ],
  [
    'Arabic letters',
    'زويل من:\nأ) طنطا\nب) دمنهور *\n\u200Fج) دسوق',
    ['|زويل من:|a=/طنطا,b=/دمنهور,c=/دسوق|b|1', 0, 0],
  ],
  [
    'an Arabic answer',
    'س\nا. 3\nب . 4\nالإجابة: ب\n\nص\nأ) 3\nب) 4\nالاجابه الصحيحة : ب) 4',
    ['|س|a=3/,b=4/|b|1', '|ص|a=3/,b=4/|b|1', 0, 0],
  ],
  [
    'two options on a line',
    'Q\nA. Mass\tB. Force *\nC. Energy\tD. Power\n\nس\nأ) كجم   ب) نيوتن *  ج) جول',
    ['Q||a=Mass/,b=Force/,c=Energy/,d=Power/|b|1', '|س|a=/كجم,b=/نيوتن,c=/جول|b|1', 0, 0],
  ],
  [
    'letters of another kind within its columns',
    'س\nأ) صوديوم   ب) فيتامين أ *\nج) العالم د. زويل   د) لا شيء',
    ['|س|a=/صوديوم,b=/فيتامين أ,c=/العالم د. زويل,d=/لا شيء|b|1', 0, 0],
  ],
  [
    'stars between two options',
    'Q\nA. 1   * B. 2\n\nR\nA. 1 *B. 2',
    ['Q||a=1/,b=2/|a|1', 'R||a=1/,b=2/|b|1', 0, 0],
  ],
  [
    'a letter within a text',
    'Q\na) Vitamin B. complex\nb) Iron *',
    ['Q||a=Vitamin B. complex/,b=Iron/|b|1', 0, 0],
  ],
  ['formulas without letters', 'R\n(a+b)^2 *\n(a-b)^2', ['R||a=(a+b)^2/,b=(a-b)^2/|a|1', 0, 0]],
  [
    'names without letters',
    'س\nد. أحمد زويل *\nد. مجدي يعقوب',
    ['|س|a=/د. أحمد زويل,b=/د. مجدي يعقوب|a|1', 0, 0],
  ],
  ['unseen marks after its letters', 'س\nأ) 3\nب\u061C) 4 *\nجـ) 5', ['|س|a=3/,b=4/,c=5/|b|1', 0, 0]],
  [
    'an equation that reads like an answer',
    'قيمة ص:\nالحل: س = 3\nأ) 2\nب) 5 *',
    ['|قيمة ص:\nالحل: س = 3|a=2/,b=5/|b|1', 0, 0],
  ],
  ['two stars without letters', 'Q\nx *\ny *\nz', ['Q||a=x/,b=y/,c=z/|b|1', 0, 0]],
  ['two stars', 'Q\na) 1 *\nb) 2 *\nc) 3', ['Q||a=1/,b=2/,c=3/|a|1', 0, 1]],
  [
    'no empty lines',
    '1) Q\na) 1 *\nb) 2\n2) R\na) 3\nb) 4 *\n\nQ\na) 1 *\nb) 2\nR\na) 3\nb) 4 *',
    [...['1) Q||a=1/,b=2/|a|1', '2) R||a=3/,b=4/|b|1', 'Q||a=1/,b=2/|a|1', 'R||a=3/,b=4/|b|1'], ...[0, 0]],
  ],
  [
    'a letter in its last option',
    'س\nأ) 622 م\nب) م. هاني عازر\nج) العالم د. أحمد زويل *\n\nQ\na) x\nb) y\nc) z + d - f *',
    ['|س|a=/622 م,b=/م. هاني عازر,c=/العالم د. أحمد زويل|c|1', 'Q||a=x/,b=y/,c=z + d - f/|c|1', 0, 0],
  ],
  ['letters for options in a row', 'Blood?\nA\tB\tAB\tO *', [1, 0]],
  [
    'options over two lines',
    'س\nأ. كمية\nمتجهة *\nب. كمية قياسية\nج. لا شيء',
    ['|س|a=/كمية متجهة,b=/كمية قياسية,c=/لا شيء|a|1', 0, 0],
  ],
  [
    'a star in each language',
    'R\na) 1 *\nb) 2\nص\nأ) واحد *\nب) اثنان',
    ['R|ص|a=1/واحد,b=2/اثنان|a|1', 0, 0],
  ],
  [
    'a note below dotted letters',
    'س\nأ. صح\nب. خطأ *\n(من الكتاب)\n\nص\nأ – نعم *\nب – لا\nج – ربما\nالتفسير: كذا\n\nR\na - 5 *\nb - x\nSource: book',
    ['|س|a=/صح,b=/خطأ|b|1', '|ص|a=/نعم,b=/لا,c=/ربما|a|1', 'R||a=5/,b=x/|a|1', 3, 0],
  ],
  [
    'a line for its long option, and one for the others',
    'س\nأ) نعم\nب) لا ج) ربما *',
    ['|س|a=/نعم,b=/لا,c=/ربما|c|1', 0, 0],
  ],
  [
    'no empty lines, and all options on one',
    '1) Q\nA. 1 B. 2 *\n2) R\nA. 3 * B. 4\n\nس\nأ) 1 ب) 2 *\nص\nأ) 3 * ب) 4',
    ['1) Q||a=1/,b=2/|b|1', '2) R||a=3/,b=4/|a|1', '|س|a=1/,b=2/|b|1', '|ص|a=3/,b=4/|a|1', 0, 0],
  ],
  ['marks in Arabic digits', 'س\nأ- نعم *\nب- لا\nmarks: ٢', ['|س|a=/نعم,b=/لا|a|2', 0, 0]],
  [
    'a heading above numbered questions',
    'Choose:\n1) Q\na) 1 *\nb) 2\n2) R\na) 3\nb) 4 *',
    [...['Choose:\n1) Q||a=1/,b=2/|a|1', '2) R||a=3/,b=4/|b|1'], ...[0, 0]],
  ],
  [
    'a translation whose options are numbers',
    'What is 2+2?\na) 3\nb) 4 *\nكم 2+2؟\nأ) ٣\nب) ٤ *\n\nWhat is 1+1?\na) 2 *\nb) 3\nكم 1+1؟\na) 2 *\nb) 3',
    ['What is 2+2?|كم 2+2؟|a=3/٣,b=4/٤|b|1', 'What is 1+1?|كم 1+1؟|a=2/,b=3/|a|1', 0, 0],
  ],
  [
    'a dialogue above its options',
    'A: Where did you go?\nB: I went …\na) to school *\nb) blue',
    ['A: Where did you go?\nB: I went …||a=to school/,b=blue/|a|1', 0, 0],
  ],
  [
    'ticks',
    'س\nأ) نعم\nب) لا ✅\n\nضع ✓ أمام:\nأ) نعم ✔\nب) لا',
    ['|س|a=/نعم,b=/لا|b|1', '|ضع ✓ أمام:|a=/نعم,b=/لا|a|1', 0, 0],
  ],
  ['a tick for an option, which may also mark it', 'س\nأ) ✓\nب) ✗\nالإجابة: ب', [1, 0]],
  [
    'a heading, a sentence and a text in the other language',
    [
      'اختر:\n1) He …\na) go\nb) goes *',
      'Translate:\nتشرق الشمس\na) It rises. *\nb) It sets.',
      'اقرأ ثم أجب:\n\nOmar is ill.\n\nWho is?\na) Omar *\nb) Ali',
    ].join('\n\n'),
    [
      'اختر:\n1) He …||a=go/,b=goes/|b|1',
      'Translate:\nتشرق الشمس||a=It rises./,b=It sets./|a|1',
      'اقرأ ثم أجب:\nOmar is ill.\nWho is?||a=Omar/,b=Ali/|a|1',
      ...[0, 0],
    ],
  ],
  ['a stroke behind its letters', 'س\nأ/ نعم\nب / لا *', ['|س|a=/نعم,b=/لا|b|1', 0, 0]],
  [
    'formulas on lines of their own',
    [
      'في التفاعل:\nZn + 2HCl → ZnCl2 + H2\nالغاز هو\na) H2 *\nb) O2',
      'Find x:\n2x = 6\nأوجد x:\n2x = 6\na) 3 *\nb) 4',
      'If x = 3, 2x = ?\nإذا كان x = 3\na) 6 *\nb) 9',
      'Put < or > : 5 … 3\nضع < أو > : 5 … 3\na) < \nb) > *',
      'احسب:\n$\\frac{1}{2} + 1$\na) 1\nb) 1.5 *',
      'What is x?\nx = 2\nx = x + 1\nx = x + 1\na) 3\nb) 4 *',
      'x = 3\nWhat is 2x?\nx = 3\nما قيمة س؟\na) 6 *\nb) 9',
      '2 + 2 =\na) 4 *\nb) 5',
    ].join('\n\n'),
    [
      '|في التفاعل:\n\u200EZn + 2HCl → ZnCl2 + H2\u200E\nالغاز هو|a=H2/,b=O2/|a|1',
      'Find x:\n2x = 6|أوجد x:\n\u200E2x = 6\u200E|a=3/,b=4/|a|1',
      'If x = 3, 2x = ?|إذا كان x = 3|a=6/,b=9/|a|1',
      'Put < or > : 5 … 3|ضع < أو > : 5 … 3|a=</,b=>/|b|1',
      '|احسب:\n\u200E$\\frac{1}{2} + 1$\u200E|a=1/,b=1.5/|b|1',
      'What is x?\nx = 2\nx = x + 1\nx = x + 1||a=3/,b=4/|b|1',
      'What is 2x?\nx = 3|\u200Ex = 3\u200E\nما قيمة س؟|a=6/,b=9/|a|1',
      '2 + 2 =||a=4/,b=5/|a|1',
      ...[0, 0],
    ],
  ],
])('a sheet with %s', (_, sheet, expected) => {
  expect(read(sheet)).toEqual(expected);
});

test.each([
  ...['Correct answer: B', 'Answer: B) Force', 'الاجابه: ب', 'الإجابة الصحيحة: (ب) القوة'],
  ...['الإجـــابة: بـ', 'الإِجَابَةُ: ب', 'Réponse : b', 'La bonne réponse est : b'],
  ...['Lösung: b', 'Richtige Antwort: b'],
])('%j marks an option and stays unseen', answer => {
  const expected = ['Q||a=Mass/,b=Force/|b|1', 0, 0];
  expect(read(`Q\na) Mass\nb) Force\n${answer}`)).toEqual(expected);
  expect(read(`Q\nMass\nForce\n${answer}`)).toEqual(expected);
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
