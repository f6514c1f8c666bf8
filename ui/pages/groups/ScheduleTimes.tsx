import type { ScheduledGroup } from '../../../common/schedule.ts';
import { Ltr } from '../../shell/kit/index.ts';

/** "16:00–18:00"; nothing for a group that lacks one of the two. */
export function ScheduleTimes({ group }: { group: ScheduledGroup }) {
  const { start_time: start, end_time: end } = group.scheduleJson ?? {};
  return <Ltr>{start && end && `${start}–${end}`}</Ltr>;
}
