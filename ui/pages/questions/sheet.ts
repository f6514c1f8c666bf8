import { ANSWER_LINE, blocksOf, linesOf, OPTION_LINE } from './bulk-mcq.ts';

const KEYS: Record<string, string> = { أ: 'a', ا: 'a', ب: 'b', ج: 'c', د: 'd', ه: 'e', و: 'f' };
/** Without a colon: "ج:" begins an answer. */
const ARABIC_OPTION = /^(\*?\s*)\(?([أابجدهو])ـ?\s*[).–-]\s*(?=\S)/;
const ARABIC_ANSWER =
  /^(?:ال)?[إا]جاب[ةه](?:\s+الصح\S*)?\s*:\s*\(?([أابجدهو]|[a-f])ـ?(?![\p{L}\p{M}])\s*(?:[).–-].*)?$/iu;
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
  const [, answer] = ARABIC_ANSWER.exec(line) ?? [];
  if (answer) return `*: ${KEYS[answer] ?? answer}`;
  if (place === 0) return line; // the question, which may begin with a title: "د. زويل"
  return line.replace(ARABIC_OPTION, (_, star, letter) => `${star}${KEYS[letter]}) `);
}

function starToAnswer(line: string) {
  const unstarred = line.replace(/^\*\s*/, '');
  const [, key, text = ''] = OPTION_LINE.exec(unstarred) ?? [];
  const plain = text.replace(/^\*\s*|\s*\*$/, '');
  const isStarred = unstarred !== line || plain !== text;
  return key && plain && isStarred ? [`${key}) ${plain}`, `*: ${key}`] : line;
}
