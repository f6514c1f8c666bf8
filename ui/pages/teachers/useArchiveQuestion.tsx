import type { Teacher } from '../../../db/schema/index.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { isolated } from '../../shell/display/format.ts';
import { useConfirm } from '../../shell/kit/index.ts';
import { hasOpenAccount } from './open-accounts.ts';

/** Asks if archiving leaves the teacher's groups or account open. Returns whether he is to be archived. */
export function useArchiveQuestion() {
  const t = useVerticalT();
  const confirm = useConfirm();
  return async (teacher: Teacher) => {
    const [groups, hasAccount] = await Promise.all([
      api.groups.list({ asShown: true }),
      hasOpenAccount(teacher),
    ]);
    const name = isolated(teacher.name);
    const hasGroups = groups.some(({ teacherId }) => teacherId === teacher.id);
    if (!hasGroups && !hasAccount) return true;
    return confirm({
      title: t('teachers.archive_confirm', { name }),
      body: (
        <>
          {hasGroups && <p>{t('teachers.groups_stay_open', { name })}</p>}
          {hasAccount && <p>{t('teachers.account_stays_open', { name })}</p>}
        </>
      ),
      confirmText: t('common.archive'),
      staysOpen: true, // it opens late, so a second Enter for the button may reach it, or a press on the next teacher
    });
  };
}
