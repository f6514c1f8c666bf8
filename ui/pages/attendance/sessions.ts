import type { SessionWithGroup } from '../../../host/handlers/attendance.ts';
import { api } from '../../shell/data/api.ts';
import { isolated } from '../../shell/display/format.ts';
import { formatInstant } from '../../shell/display/instants.ts';

export const searchedText = ({ group, method, status, id }: SessionWithGroup) =>
  [group?.name, method, status, id].join('\n');

export const nameOf = ({ group, startedAt }: SessionWithGroup) =>
  [group?.name, isolated(formatInstant(startedAt, 'MMM dd, yyyy HH:mm'))].filter(Boolean).join(' · ');

/** Whether the teacher is paid by the lesson. An archived one that was paid is taken off the next ones if it is deleted. */
export async function isPaid({ groupId }: SessionWithGroup) {
  const teacherId = (await api.groups.get(groupId))?.teacher?.id;
  const teacher = teacherId ? await api.teachers.get(teacherId) : null;
  return teacher?.commissionType === 'fixed_per_lesson';
}
