import { ANSWER_LINE, blocksOf, linesOf, OPTION_LINE } from './bulk-mcq.ts';

const KEYS: Record<string, string> = { أ: 'a', ا: 'a', ب: 'b', ج: 'c', د: 'd', ه: 'e', و: 'f' };
const LETTER = String.raw`\(?([${Object.keys(KEYS).join('')}]|[a-f])\u0640?(?![\p{L}\p{M}])\s*`;
/** Without a colon: "ج:" begins an answer. */
const OPTION = new RegExp(String.raw`^(\*?\s*)${LETTER}[).–-]\s*(?=\S)`, 'iu');
/** "الإجابة: ب", "الاجابه الصحيحة: ب) القاهرة". */
const ANSWER_WORDS = String.raw`(?:\u0627\u0644)?[\u0625\u0627]\u062C\u0627\u0628[\u0629\u0647](?:\s+\u0627\u0644\u0635\u062D\S*)?`;
const ANSWER = new RegExp(String.raw`^${ANSWER_WORDS}\s*:\s*${LETTER}(?:[).–-].*)?$`, 'iu');
/** Word processors put them around lines of mixed direction. */
const DIRECTION_MARKS = /[\u200E\u200F\u202A-\u202E\u2066-\u2069]/g;

/** A teacher's sheet as `parseBulkMcq` reads it: with Latin letters, and an answer line for a starred option. */
export const plainSheet = (sheet: string) =>
  blocksOf(sheet.replace(DIRECTION_MARKS, ''))
    .map(block => {
      const lines = linesOf(block).map(withLatinLetter);
      const isAnswered = lines.some(line => ANSWER_LINE.test(line));
      return (isAnswered ? lines : lines.flatMap(starToAnswer)).join('\n');
    })
    .join('\n\n');

function withLatinLetter(line: string, place: number) {
  const [, answer] = ANSWER.exec(line) ?? [];
  if (answer) return `*: ${latin(answer)}`;
  if (place === 0) return line; // the question, which may begin with a title: "د. زويل"
  return line.replace(OPTION, (_, star, letter) => `${star}${latin(letter)}) `);
}

const latin = (letter: string) => KEYS[letter] ?? letter;

function starToAnswer(line: string) {
  const unstarred = line.replace(/^\*\s*/, '');
  const [, key, text = ''] = OPTION_LINE.exec(unstarred) ?? [];
  const plain = text.replace(/^\*\s*|\s*\*$/, '');
  const isStarred = unstarred !== line || plain !== text;
  return key && plain && isStarred ? [`${key}) ${plain}`, `*: ${key}`] : line;
}
