import { toast } from 'sonner';
import { weekdayKey } from '../../../../common/schedule.ts';
import type { VerticalT } from '../../../shell/contexts/language.tsx';
import type { Conflict } from './checks.ts';

const REFUSAL_TOAST = { duration: 5000 };
const CONFLICT_TOAST = { duration: 6000 };
const CONFLICTS_NAMED = 2;
/** Invisible characters that keep two times in order and on one line within Arabic text. */
const LEFT_TO_RIGHT = '\u200e';
const NO_BREAK = '\u2060';

export function tellConflicts(conflicts: Conflict[], t: VerticalT) {
  toast.error(t('groups.conflicts.schedule_detected'), REFUSAL_TOAST);
  for (const conflict of conflicts.slice(0, CONFLICTS_NAMED))
    toast(describeConflict(conflict, t), CONFLICT_TOAST);
  const count = conflicts.length - CONFLICTS_NAMED;
  if (count > 0) toast(t('groups.conflicts.more_conflicts', { count }));
}

export function describeConflict({ over, name, isDeserted, lessons }: Conflict, t: VerticalT) {
  const days = lessons.map(({ weekday }) => t(`groups.form.day_${weekdayKey(weekday)}`));
  const [first] = lessons;
  const clash = t(`groups.conflicts.${over}_conflict`, {
    name,
    days: days.join(t('common.list_separator')),
    location: first?.location ?? '',
    start: `${LEFT_TO_RIGHT}${first?.startTime}`,
    end: `${NO_BREAK}${first?.endTime}`,
  });
  return isDeserted ? `${clash} · ${t('schedule.status.no_students')}` : clash;
}
