import { useCallback } from 'react';
import type { Counted } from '../../../host/lib/commissions/earnings.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { useAuthz } from '../../shell/contexts/session.tsx';
import { api } from '../../shell/data/api.ts';
import { listNames } from '../../shell/display/format.ts';

/** What is said before something is deleted that a teacher's pay still counts; nothing where none does. */
export function useUnsettledPay() {
  const t = useVerticalT();
  const { seesPay } = useAuthz();
  return useCallback(
    async (deleted: Counted) => {
      const names = seesPay ? await api.commissions.listUnsettledTeachers(deleted) : [];
      return names.length > 0 ? t('commissions.unsettled', { names: listNames(names) }) : '';
    },
    [t, seesPay],
  );
}
