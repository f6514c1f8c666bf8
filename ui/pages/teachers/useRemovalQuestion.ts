import { sumOf } from '../../../common/sum.ts';
import type { Teacher } from '../../../db/schema/index.ts';
import { type TextKey, useLanguage, useVerticalT } from '../../shell/contexts/language.tsx';
import { useAuthz } from '../../shell/contexts/session.tsx';
import { api } from '../../shell/data/api.ts';
import { formatMoney, isolated } from '../../shell/display/format.ts';
import { hasOpenAccount } from './open-accounts.ts';

/**
 * The question before a teacher is deleted. That removes the teacher's payments from past totals too, so it names their
 * sum to everyone who may see pay, and offers to archive instead. It also says whether the account stays open.
 */
export function useRemovalQuestion(title: TextKey, archive?: (teacher: Teacher) => unknown) {
  const t = useVerticalT();
  const { language } = useLanguage();
  const { seesPay } = useAuthz();
  return async (teacher: Teacher) => {
    const [settled, hasAccount] = await Promise.all([
      seesPay ? api.commissions.listEntries({ teacherId: teacher.id }) : [],
      hasOpenAccount(teacher),
    ]);
    const days = settled.flatMap(entry => [entry.periodStart, entry.periodEnd]).sort();
    const name = isolated(teacher.name);
    const loss = t('teachers.delete_loses', {
      name,
      n: settled.length,
      from: monthOf(days[0]),
      to: monthOf(days.at(-1)),
      sum: isolated(formatMoney(sumOf(settled, 'netAmount'), language, t('billing.currency_egp'))),
    });
    return {
      title: t(title),
      body:
        [settled.length > 0 && loss, hasAccount && t('teachers.account_stays_open', { name })]
          .filter(Boolean)
          .join(' ') || teacher.name,
      instead:
        archive && teacher.active
          ? { text: t('teachers.archive_instead'), action: () => archive(teacher) }
          : undefined,
    };
  };
}

const monthOf = (day = '') => isolated(day.slice(0, 7));
