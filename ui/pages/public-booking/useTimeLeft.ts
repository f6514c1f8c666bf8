import { useEffect, useState } from 'react';
import { now } from '../../../common/clock.ts';

/** The milliseconds until `deadline`, updated every second. 0 afterwards. */
export function useTimeLeft(deadline: number) {
  const [, redraw] = useState(0);
  const left = Math.max(0, deadline - +now());
  const isRunning = left > 0;
  useEffect(() => {
    if (!isRunning) return;
    const timer = setInterval(() => redraw(+now()), 1000);
    return () => clearInterval(timer);
  }, [isRunning]);
  return left;
}
