/** `$$…$$` is a formula on a line of its own, `$…$` one within the text. A single dollar sign is text. */
const FORMULA = /\$\$(.*?)\$\$|\$(.*?)\$|[^$]+|\$/gs;

/** `index` serves as React key, so that typing before a formula doesn't render it again. */
export const splitMathText = (text: string) =>
  Array.from(text.matchAll(FORMULA), ({ 0: whole, 1: display, 2: inline }, index) => ({
    index,
    whole,
    tex: display ?? inline,
    display: display !== undefined,
  }));
