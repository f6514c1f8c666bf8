const midnightOf = (at: Date) => Date.UTC(at.getFullYear(), at.getMonth(), at.getDate());

/** By the calendar of this computer, not by hours: 23:59 is yesterday two minutes later. */
export function dayBucketLabel(createdAt: Date, now = new Date()) {
  const days = (midnightOf(now) - midnightOf(createdAt)) / 86_400_000;
  if (days <= 0) return 'today';
  if (days === 1) return 'yesterday';
  if (days <= 7) return 'last_7_days';
  return days <= 30 ? 'last_30_days' : 'older';
}
