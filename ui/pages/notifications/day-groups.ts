import { now } from '../../../common/clock.ts';
import { daysBetween, localDay } from '../../../common/day.ts';

/** Counts calendar days, not hours: at 00:01, a notification from 23:59 is yesterday's. */
export function dayBucketLabel(createdAt: Date, today = now()) {
  const days = daysBetween(localDay(createdAt), localDay(today));
  if (days <= 0) return 'today';
  if (days === 1) return 'yesterday';
  if (days <= 7) return 'last_7_days';
  return days <= 30 ? 'last_30_days' : 'older';
}
