/** Can exceed 100%, since groups can be overfull. Without the addend, 0.145 would give 14%: 0.145 * 100 is 14.499…. */
export const formatPercent = (ratio: number) => `${Math.round(ratio * 100 + 1e-9)}%`;
