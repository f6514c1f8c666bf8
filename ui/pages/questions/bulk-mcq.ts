import type { QuestionInput } from '../../../common/questions.ts';
import type { QuestionOption } from '../../../db/schema/index.ts';

const ARABIC_SCRIPT_RE = /[\u0600-\u06FF\u0750-\u077F\uFB50-\uFDFF\uFE70-\uFEFF]/;
const OPTION_LINE = /^([a-f])[).:-]\s*(.+)$/i;
const ANSWER_LINE = /^(?:\*|answer)\s*:\s*([a-f])$/i;
export const MARKS_LINE = /^marks?\s*:\s*(\d+)$/i;
const BARE_KEYS = 'abcdefghij';
/** Invisible. A line that begins with it is text of the question, even if it looks like an option. */
export const TEXT_SIGN = '\u2060';

export const isArabic = (text: string) => ARABIC_SCRIPT_RE.test(text);

interface Block {
  texts: string[];
  options: Map<string, QuestionOption>;
  answer?: string;
  marks: number;
}

const blocksOf = (text: string) => text.split(/\n\s*\n/).filter(block => block.trim());
const linesOf = (block: string) => block.split('\n').flatMap(line => line.trim() || []);

/** Reads multiple-choice questions that are separated by empty lines. */
export function parseBulkMcq(text: string) {
  const blocks = blocksOf(text).map(readBlock);
  const accepted = blocks.filter(
    ({ options, answer }) => options.size >= 2 && (!answer || options.has(answer)),
  );
  return {
    questions: accepted.map(toQuestion),
    skipped: blocks.length - accepted.length,
    unmarked: accepted.filter(({ answer }) => !answer).length,
  };
}

function readBlock(source: string) {
  const block: Block = { texts: [], options: new Map(), marks: 1 };
  for (const line of linesOf(source)) {
    const [, key, optionText] = OPTION_LINE.exec(line) ?? [];
    const [, answer] = ANSWER_LINE.exec(line) ?? [];
    const [, marks] = MARKS_LINE.exec(line) ?? [];
    if (key && optionText) setOption(block, key.toLowerCase(), optionText);
    else if (answer) block.answer = answer.toLowerCase();
    else if (marks) block.marks = Math.max(1, Number(marks));
    else block.texts.push(line.replace(TEXT_SIGN, ''));
  }
  if (block.options.size === 0 && block.texts.length >= 3) readBareOptions(block);
  return block;
}

/** Automatic numbering in a word processor isn't copied with the text, so options get their letters by their order. */
function readBareOptions(block: Block) {
  for (const [i, line] of block.texts.splice(1).slice(0, BARE_KEYS.length).entries()) {
    const key = BARE_KEYS.charAt(i);
    const text = line.replace(line.startsWith('*') ? /^\*\s*/ : /\s*\*$/, '');
    if (!text) continue;
    setOption(block, key, text);
    if (text !== line) block.answer = key;
  }
}

function setOption({ options }: Block, key: string, text: string) {
  const option = options.get(key) ?? { key, text: '', textAr: null };
  options.set(key, { ...option, [isArabic(text) ? 'textAr' : 'text']: text });
}

const toQuestion = ({ texts, options, answer, marks }: Block) =>
  ({
    questionType: 'mcq',
    questionText: texts.filter(text => !isArabic(text)).join('\n') || null,
    questionTextAr: texts.filter(isArabic).join('\n') || null,
    options: [...options.values()],
    correctAnswer: answer ?? [...options.keys()][0],
    marks,
    tags: [],
  }) satisfies QuestionInput;
