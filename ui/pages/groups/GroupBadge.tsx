/*
 * Shows whether a group is open, full or neither, as `groupState` decides. Callers can replace the
 * texts for open and for the last case, but the one for a full group is fixed.
 */
import { groupState } from '../../../common/group-state.ts';
import { type TextKey, useVerticalT } from '../../shell/contexts/language.tsx';
import { StatusBadge } from '../../shell/kit/index.ts';

interface GroupBadgeProps {
  group: Parameters<typeof groupState>[0];
  open?: TextKey;
  archived?: TextKey;
}

export function GroupBadge({
  group,
  open = 'bookings.active_label',
  archived = 'bookings.archived_label',
}: GroupBadgeProps) {
  const t = useVerticalT();
  const state = groupState(group);
  if (state === 'open') return <StatusBadge variant="success">{t(open)}</StatusBadge>;
  return <StatusBadge>{t(state === 'full' ? 'student_profile.group_full' : archived)}</StatusBadge>;
}
