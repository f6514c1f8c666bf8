import type { GroupWithRelations as Group } from '../../../host/handlers/groups.ts';
import { type TextKey, useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useAction } from '../../shell/data/operations.ts';
import { useConfirm } from '../../shell/kit/index.ts';
import { detectScheduleConflicts } from './form/checks.ts';
import { describeConflict } from './form/refusals.ts';

interface Restoring {
  done: TextKey;
  failed: TextKey;
  after: () => unknown;
}

/** Asks first if another group now has the same time and the same room or teacher. */
export function useRestoreGroup(texts: Restoring) {
  const t = useVerticalT();
  const confirm = useConfirm();
  return useAction(async (group: Group) => {
    const conflicts = detectScheduleConflicts(group, await api.groups.list({ asShown: true }));
    const told = new Set(conflicts.map(conflict => describeConflict(conflict, t)));
    const question = {
      title: t('groups.conflicts.restore', { name: group.name }),
      body: [...told, t('groups.conflicts.restore_body')].map(text => <p key={text}>{text}</p>),
      confirmText: t('archive.restore'),
    };
    return told.size > 0 && !(await confirm(question)) ? false : api.groups.restore(group.id);
  }, texts);
}
