/** Half a percent is rounded up: the small addend makes up for 0.145 * 100, which is 14.499…. */
export const formatPercent = (ratio: number) => `${Math.round(ratio * 100 + 1e-9)}%`;
