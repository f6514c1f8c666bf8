/** Never capped: a group can be fuller than full. The hair added undoes that 0.145 × 100 is just under 14.5. */
export const formatPercent = (ratio: number) => `${Math.round(ratio * 100 + 1e-9)}%`;
