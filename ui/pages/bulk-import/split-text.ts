/** How many lines are searched for headings, by which the separator is found. */
const HEADED_ROWS = 20;

export function splitText(text: string, countHeaders: (cells: string[]) => number) {
  const top = text.split(/\r\n?|\n/, HEADED_ROWS);
  /** Known headings count more than the number of cells: a `;` can also be between the teachers of a subject. */
  const fitness = (separator: string) =>
    Math.max(
      ...top.map(line => line.split(separator)).map(cells => countHeaders(cells) * 1000 + cells.length),
    );
  const separator = ['\t', ';', ',', '|'].reduce((best, sign) =>
    fitness(sign) > fitness(best) ? sign : best,
  );

  const inCell = `[^${separator}\\r\\n]`;
  // A quotation mark only begins a quoted text if another one ends the cell. Otherwise the text would swallow the rows
  // below.
  const quotedCell = `"([^"]*(?:""[^"]*)*)"(?!${inCell})`;
  const cells = new RegExp(`(?:${quotedCell}|(${inCell}*))(\\r\\n?|\\n|.|$)`, 'gy');
  const rows: string[][] = [[]];
  for (const [, quoted, plain = '', follower] of text.matchAll(cells)) {
    rows.at(-1)?.push(quoted?.replaceAll('""', '"') ?? plain);
    if (!follower) break;
    if (follower !== separator) rows.push([]);
  }
  return rows;
}
