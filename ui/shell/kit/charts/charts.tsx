import { lazy, type ReactNode, Suspense } from 'react';
import type { DonutProps, TrendProps } from './drawings.tsx';

// The chart library is large, so pages show their figures first.
const Trend = lazy(async () => ({ default: (await import('./drawings.tsx')).Trend }));
const Donut = lazy(async () => ({ default: (await import('./drawings.tsx')).Donut }));

/** One series over months. */
export const TrendChart = (props: TrendProps) => (
  <div className="chart" dir="ltr" style={{ height: 250 }}>
    <Suspense>
      <Trend {...props} />
    </Suspense>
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
    <Suspense>
      <Donut {...props} />
    </Suspense>
  </div>
);
