import type { ReactNode } from 'react';
import { onDemand } from '../on-demand.tsx';
import type { DonutProps, TrendProps } from './drawings.tsx';

// The chart library is large, so pages show their figures first.
const Trend = onDemand(async () => ({ default: (await import('./drawings.tsx')).Trend }), null);
const Donut = onDemand(async () => ({ default: (await import('./drawings.tsx')).Donut }), null);

/** One series over months. */
export const TrendChart = (props: TrendProps) => (
  <div className="chart" dir="ltr" style={{ height: 250 }}>
    <Trend {...props} />
  </div>
);

/** `children` are shown in its centre. */
export const DonutChart = ({
  height,
  children,
  ...props
}: DonutProps & { height: number; children?: ReactNode }) => (
  <div className="chart" dir="ltr" style={{ height }}>
    {children && <div className="chart-centre">{children}</div>}
    <Donut {...props} />
  </div>
);
