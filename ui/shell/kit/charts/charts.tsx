import { lazy, type ReactNode, Suspense } from 'react';
import type { DonutProps, TrendProps } from './drawings.tsx';

// The drawing library is heavy: a page shows its figures first, and keeps the charts' places free.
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

/** The shares of a whole. The children stand in its hole. */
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
