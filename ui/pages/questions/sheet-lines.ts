import { latinDigits } from '../../../common/digits.ts';
import { plain } from '../../../common/search.ts';
import headings from './headings.json' with { type: 'json' };

const ARABIC_SCRIPT_RE = /[\u0600-\u06FF\u0750-\u077F\uFB50-\uFDFF\uFE70-\uFEFF]/;
export const isArabic = (text: string) => ARABIC_SCRIPT_RE.test(text);

/** Options are lettered أ ب ج د, or أ ب ت ث. */
const KEYS: Record<string, string> = {
  ...{ أ: 'a', ا: 'a', ب: 'b', ج: 'c', د: 'd', ه: 'e', و: 'f' },
  ...{ ت: 'c', ث: 'd' },
};
/** ج and ه are usually written "جـ" and "هـ". */
export const LETTER = `([a-f${Object.keys(KEYS).join('')}])ـ*`;
/** In text copied from a PDF, the bracket of "أ)" can be reversed. */
export const SIGN = String.raw`\s*([)./ـ–-]|\((?=\s))\s*`;
export const STAR = '[*✓✔✅]';
/** Chat assistants write "- أ) طنطا", and teachers on WhatsApp "🔹 أ) طنطا". */
const BULLET = String.raw`(?:^(?!${STAR})[-•\p{So}]\s+)?`;
const LABEL = new RegExp(
  String.raw`(?<=^|\s)${BULLET}(^${STAR}+\s*|${STAR}+)?(\(\s*)?${LETTER}${SIGN}`,
  'giu',
);
/** With the groups of `LABEL`. */
const COLON_LABEL = new RegExp(String.raw`^(${STAR}+\s*)?()${LETTER}(:)\s*`, 'giu');
const ROW = String.raw`(?:…|([._ـ–-])(?:\s?\1){2})`;
/** "و ........" and "بـ ........" go on with the sentence above. */
const BLANK = new RegExp(String.raw`^(?:و|بـ)[\s(]*${ROW}`);
const STARS = new RegExp(String.raw`^${STAR}+\s*|(?:\s|${STAR})*${STAR}$`, 'gu');
/** As `plain` gives them. */
const ANSWER_WORDS = [
  String.raw`(?:the\s+)?(?:correct\s+)?ans(?:wer)?(?:\s+is)?`,
  String.raw`(?:la\s+)?(?:bonne\s+)?reponse(?:\s+(?:correcte|juste))?(?:\s+est)?`,
  String.raw`(?:die\s+)?(?:richtige\s+|korrekte\s+)?(?:antwort|losung)(?:\s+ist)?`,
  String.raw`(?:ال)?(?:اجابه|جواب)(?:\s+الصحيحه?)?(?:\s+ه[يو])?`,
].join('|');
const DECORATION = String.raw`[^\p{L}\p{N}]*`;
/** Chat assistants write "**Answer:** b" and "✅ الإجابة الصحيحة هي: ب", and books "(الإجابة: ب)". */
const ANSWER = new RegExp(
  [
    String.raw`^(?:\*|${DECORATION}(?:${ANSWER_WORDS}))[*\s]*:`,
    String.raw`${DECORATION}${LETTER}[*\s]*(?:${SIGN}.*|${DECORATION})$`,
  ].join(''),
  'iu',
);
/**
 * "Cairo *", but not "**Unit 3**" or "*Unit 3*", which is bold text from chat assistants and WhatsApp. Nor a tick,
 * which also marks what is true.
 */
export const ONE_STAR = /^\*(?!\*).*[^*]$|^[^*](.*[^*])?\*$/;
/** "**Options:**" on a line of its own. */
const headingOf = (words: string[]) =>
  new RegExp(`^${DECORATION}(?:${words.join('|')})${DECORATION}:${DECORATION}$`, 'iu');
const OPTIONS = headingOf(headings.options);
export const EXPLANATION = headingOf(headings.explanation);
/**
 * "Read the text, then answer:", also "II. Lisez le texte :" and "أ- اقرأ ثم أجب:". Not "READ THESE INSTRUCTIONS FIRST",
 * which has no colon.
 */
const READING = new RegExp(
  [
    String.raw`^${DECORATION}(?:(?:\p{L}|[IVX]+|\p{Nd}+)[^\p{L}\p{N}]+)?`,
    String.raw`(?:(?:Read|READ|Lis(?:ez)?|LIS(?:EZ)?|Lies|LIES)\b|[اأإ]\p{M}*ق\p{M}*ر\p{M}*[أا]).*:(?!\p{Nd})`,
  ].join(''),
  'u',
);
const MARKS = /^marks?\s*:\s*(\d+)$/i;
export const NUMBER = /^\(?\p{Nd}+\s*[).–-](?!\p{Nd})/u;

export interface Option {
  /** The position of its letter in the line. */
  at: number;
  key: string;
  sign: string;
  text: string;
  /** Whether its letter or its text is. */
  isArabic: boolean;
}

export interface Line {
  text: string;
  /** Set if the line begins with a letter and a sign. */
  option?: Option;
  remark?: { answer?: string; marks?: number };
}

/** Leaves out "Options:". What "Explanation:" says about each option isn't one itself. */
export function readParagraphs(sheet: string) {
  let above: Line | undefined;
  let isExplanation = false;
  return sheet.split(/\n\s*\n/).map(text =>
    readParagraph(text).flatMap((line): Line | [] => {
      // Below text, "Reason:" is the end of a question.
      if (!line.option) isExplanation = !!above && !isPlain(above) && EXPLANATION.test(line.text);
      above = line;
      if (line.option && isExplanation) return { text: line.text, remark: {} };
      return OPTIONS.test(line.text) ? [] : line;
    }),
  );
}

function readParagraph(text: string) {
  const texts = withoutBullets(text.split('\n').flatMap(line => line.trim() || []));
  const lines = unfolded(texts.map(line => readLine(line)));
  // "A: How are you?" begins a dialogue, except where there is a C, or an answer names a letter that nothing else has.
  const withColons = texts.map(line => readLine(line, COLON_LABEL));
  const isList = ['a', 'b', 'c'].every(key => withColons.some(({ option }) => option?.key === key));
  if ((isList || hasAnswer(lines)) && !lines.some(isOption)) return withColons;
  const [first, second] = lines.map(({ option }) => option?.key);
  // "د. أحمد زويل حصل على" above "أ) نوبل" is what is asked.
  const isAsked = first && first !== 'a' && second === 'a';
  return isAsked ? lines.with(0, { text: texts[0] ?? '' }) : lines;
}

/** Chat assistants begin each line of a list with a star, which doesn't mark it as right. */
function withoutBullets(texts: string[]) {
  const hasBullet = (text?: string) => text?.startsWith('* ');
  return texts.map((text, i) =>
    hasBullet(text) && (hasBullet(texts[i - 1]) || hasBullet(texts[i + 1])) ? text.slice(1).trim() : text,
  );
}

export const isNextLetter = (next?: Pick<Option, 'key'>, last?: Pick<Option, 'key'>) =>
  next?.key.charCodeAt(0) === Number(last?.key.charCodeAt(0)) + 1;
const follows = (next?: Option, last?: Option) => isNextLetter(next, last) && next?.sign === last?.sign;

/** Gives each option a line of its own: "عاصمة مصر؟ أ) طنطا ب) القاهرة" becomes three. */
function unfolded(lines: Line[]) {
  let last: Option | undefined;
  return lines.flatMap((line, i) => {
    if (line.remark) return [line];
    const options = optionsIn(line.text);
    const below = lines[i + 1]?.option;
    const starts = [0];
    for (const option of options) {
      const isFirst =
        !line.option && option.key === 'a' && [...options, below].some(next => follows(next, option));
      const isWithin = option.key !== below?.key && (isFirst || follows(option, last));
      if (option.at > 0 && !isWithin) continue;
      starts.push(option.at);
      last = option;
    }
    const texts = starts.map((start, place) => line.text.slice(start, starts[place + 1]).trim());
    return texts.filter(Boolean).map(text => readLine(text));
  });
}

export function readLine(text: string, label = LABEL): Line {
  const letter = ANSWER.exec(text.replace(/^[^:]*(?=:)/, plain))?.[1];
  if (letter) return { text, remark: { answer: keyOf(letter) } };
  const marks = MARKS.exec(latinDigits(text))?.[1];
  if (marks) return { text, remark: { marks: Math.max(1, Number(marks)) } };
  if (BLANK.test(text) || isReading(text)) return { text };
  return { text, option: optionsIn(text, label).find(({ at }) => at === 0) };
}

/** Everything in the line that looks like an option. Each `text` extends to the end of the line. */
export const optionsIn = (line: string, label = LABEL): Option[] =>
  Array.from(
    line.matchAll(label),
    ({ 0: whole, 1: star = '', 2: bracket = '', 3: letter = '', 4: sign = '', index }) => ({
      at: index,
      key: keyOf(letter),
      sign: bracket.trim() + sign.replace('–', '-'), // Word turns some hyphens into dashes
      text: star + line.slice(index + whole.length),
      isArabic: isArabic(line.slice(index)),
    }),
  ).filter(({ at, text }) => at === 0 || unstarred(text)); // "(1441 هـ)" is a year

const keyOf = (letter: string) => KEYS[letter] ?? letter.toLowerCase();

export const textsOf = (lines: Line[]) => lines.map(({ text }) => text);
export const isOption = ({ option }: Line) => option !== undefined;
export const isPlain = ({ option, remark }: Line) => !option && !remark;
export const isNumbered = (line: Line) => isPlain(line) && NUMBER.test(line.text);
export const optionsOf = (lines: Line[]) => lines.flatMap(({ option }) => option ?? []);
export const isAnswer = ({ remark }: Line) => remark?.answer !== undefined;
export const hasAnswer = (lines: Line[]) => lines.some(isAnswer);

/** Whether the line says that the text below is to be read. */
export const isReading = (text: string) => READING.test(text);

export const unstarred = (text: string) => text.replace(STARS, '');
export const isStarred = (text: string) => unstarred(text) !== text;

/** In a sheet with letters, lines without them are options only if one has a star. */
export function isStarredList(lines: Line[]) {
  const [, ...below] = textsOf(lines.filter(isPlain));
  return !lines.some(isOption) && below.some(text => ONE_STAR.test(text));
}
