import type { GroupWithRelations } from '../../../../host/handlers/groups.ts';
import { useVerticalT } from '../../../shell/contexts/language.tsx';
import { listStudents } from '../../../shell/display/format.ts';
import { useConfirm } from '../../../shell/kit/index.ts';

interface Saved extends Pick<GroupWithRelations, 'occupancyCount' | 'deliveryMode'> {
  /** The students whose families couldn't be notified. */
  untold?: string[];
}

/** Shows a dialog with the families that couldn't be notified, if there are any. */
export function useNameUntold() {
  const t = useVerticalT();
  const confirm = useConfirm();
  return async ({ untold, occupancyCount, deliveryMode }: Saved) => {
    if (!untold) return;
    const mode = t(`groups.form.delivery_mode_${deliveryMode ?? 'online'}`);
    const names = listStudents(untold, occupancyCount, t);
    await confirm({
      isMessage: true,
      title: t('common.call_them'),
      body: t('groups.form.untold', { mode, names }),
    });
  };
}
