import type { SessionWithGroup } from '../../../host/handlers/attendance.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useDelete } from '../../shell/data/delete.ts';
import { isPaid, nameOf } from './sessions.ts';

export function useDeleteSession(after: () => unknown) {
  const t = useVerticalT();
  return useDelete({
    remove: ({ id }: SessionWithGroup) => api.attendance.deleteSession(id),
    async question(session) {
      const costsPay = await isPaid(session);
      return {
        title: t('attendance.delete_confirm'),
        body: (
          <>
            <p>{nameOf(session)}</p>
            {costsPay && <p>{t('attendance.sessions.delete_unpaid')}</p>}
          </>
        ),
        careful: costsPay,
      };
    },
    done: 'attendance.toast.deleted',
    failed: 'attendance.toast.delete_failed',
    after,
  });
}
