/** The headings, below a title, tell which sign parts the cells. */
const HEADED_ROWS = 20;

/** The cells of a text file, whose rows may be parted by one of several signs. */
export function splitText(text: string, countHeaders: (cells: string[]) => number) {
  const top = text.split(/\r\n?|\n/, HEADED_ROWS);
  /** A sign that is commoner below may stand within the cells: between a subject's teachers, say. */
  const fitness = (separator: string) =>
    Math.max(
      ...top.map(line => line.split(separator)).map(cells => countHeaders(cells) * 1000 + cells.length),
    );
  const separator = ['\t', ';', ',', '|'].reduce((best, sign) =>
    fitness(sign) > fitness(best) ? sign : best,
  );

  const inCell = `[^${separator}\\r\\n]`;
  // A quotation mark that no other one closes at a cell's end is a character like any other. Taken for the beginning
  // of a long text, it would swallow the rows below.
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
