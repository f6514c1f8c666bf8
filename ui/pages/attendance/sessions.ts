import type { SessionWithGroup } from '../../../host/handlers/attendance.ts';
import { api } from '../../shell/data/api.ts';
import { useDelete } from '../../shell/data/delete.ts';
import { isolated } from '../../shell/display/format.ts';
import { formatInstant } from '../../shell/display/instants.ts';

export const searchedText = ({ group, method, status, id }: SessionWithGroup) =>
  [group?.name, method, status, id].join('\n');

export const nameOf = ({ group, startedAt }: SessionWithGroup) =>
  [group?.name, isolated(formatInstant(startedAt, 'MMM dd, yyyy HH:mm'))].filter(Boolean).join(' · ');

export const useDeleteSession = (after: () => unknown) =>
  useDelete({
    remove: ({ id }: SessionWithGroup) => api.attendance.deleteSession(id),
    question: 'attendance.delete_confirm',
    nameOf,
    done: 'attendance.toast.deleted',
    failed: 'attendance.toast.delete_failed',
    after,
  });
