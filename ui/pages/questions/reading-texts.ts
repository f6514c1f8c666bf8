import { isNumbered, isPlain, isReading, isStarredList, type Line } from './sheet-lines.ts';

/** Below "Read the text, then answer:", the text is part of the first question, also across empty lines. */
export function withReadingTexts(paragraphs: Line[][]) {
  const joined: Line[][] = [];
  for (const lines of paragraphs) {
    const above = joined.at(-1);
    if (above && isUnfinished(above) && !lines.some(beginsText) && !isStarredList(lines))
      above.push(...lines);
    else joined.push([...lines]);
  }
  return joined;
}

const beginsText = ({ text }: Line) => isReading(text);

/** Whether no question has followed yet. */
const isUnfinished = (lines: Line[]) =>
  lines.some(beginsText) && lines.every(line => isPlain(line) && (beginsText(line) || !isNumbered(line)));
