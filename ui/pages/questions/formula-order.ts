import { splitMathText } from './math-text.ts';

/** Keeps what stands beside it from left to right. */
const MARK = '\u200E';
const ARABIC = /[\u0620-\u064A]/;
/** Between letters and signs that are read from right to left. */
const RUN = /[^\u0590-\u08FF\uFB1D-\uFDFF\uFE70-\uFEFF\n]+/g;
/** But not NaOH. */
export const WORD = /[a-zA-Z][a-z]{3}/;
/** Signs between blanks belong to the sentence, as do "1:", "2)" and a full stop. The formula is what is left. */
const FORMULA =
  /^((?:\s|[^\p{L}\p{N}\s]+(?=\s)|\p{Nd}+[:).-](?=\s))*)(.*?)([.:!]*(?:\s|(?<=\s)[^\p{L}\p{N}\s]+)*)$/su;

/**
 * An Arabic line shows "3 + 2x = 7" as "2x = 7 + 3": until the first Latin letter, it goes from right to left. `typed` is
 * what stands before the text.
 */
export function withFormulasInOrder(text: string, typed = '') {
  let above = typed;
  return splitMathText(text)
    .map(({ whole, tex }) => {
      const before = above;
      above += whole;
      if (tex !== undefined) return whole;
      return whole.replace(RUN, (run, at: number) => marked(run, before + whole.slice(0, at)));
    })
    .join('');
}

function marked(run: string, above: string) {
  const line = above.slice(above.lastIndexOf('\n') + 1);
  if (!ARABIC.test(line) || WORD.test(run)) return run;
  const touching = /[\p{L}\p{M}]$/u.test(line) ? (/^\S+/.exec(run)?.[0] ?? '') : '';
  const [, start = '', formula = '', end = ''] = FORMULA.exec(run.slice(touching.length)) ?? [];
  const isFormula = /\p{Script=Latin}/u.test(formula) || /\d[⁺⁻][⁰¹²³⁴⁵⁶⁷⁸⁹]/.test(formula);
  if (!isFormula) return run;
  const before = /^[\p{L}"'“”‘’«\u200E]/u.test(formula) ? '' : MARK;
  const after = /[+−⁺⁻|]$/.test(formula) ? MARK : '';
  return touching + start + before + formula + after + end;
}
