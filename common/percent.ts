/** A whole percentage, halves upward; 0 if `whole` is 0. Multiplied first: 29 ÷ 200 × 100 gives 14.499… */
export const percentOf = (part: number, whole: number) =>
  whole > 0 ? Math.round((part * 100) / whole) || 0 : 0;
