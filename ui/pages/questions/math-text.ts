/** `$$…$$` stands on a line of its own, `$…$` in the line. A dollar sign without a partner is just that. */
const FORMULA = /\$\$(.*?)\$\$|\$(.*?)\$|[^$]+|\$/gs;

/** A text's runs of words and of TeX, numbered so that typing before a formula does not set it anew. */
export const splitMathText = (text: string) =>
  Array.from(text.matchAll(FORMULA), ({ 0: whole, 1: display, 2: inline }, index) => ({
    index,
    whole,
    tex: display ?? inline,
    display: display !== undefined,
  }));
