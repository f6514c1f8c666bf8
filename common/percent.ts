/** A whole percentage, halves upward; 0 of nothing. Multiplied first: 29 ÷ 200 × 100 is a hair under 14.5. */
export const percentOf = (part: number, whole: number) =>
  whole > 0 ? Math.round((part * 100) / whole) || 0 : 0;
