import { addDays, localDay, today } from '../../../common/day.ts';
import type { Teacher } from '../../../db/schema/index.ts';
import type { CommissionEntry } from '../../../host/handlers/commissions.ts';
import type { GroupWithRelations } from '../../../host/handlers/groups.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { useAuthz } from '../../shell/contexts/session.tsx';
import { api } from '../../shell/data/api.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { isolated } from '../../shell/display/format.ts';
import { Banner } from '../../shell/kit/index.ts';
import { useReportMoney } from './money.ts';
import { type Terms, useTermsText } from './terms.ts';

/* Warnings in the forms of teachers and groups: a settlement uses the values of its day, even for earlier lessons. */

export function ChangedTerms({ teacher, terms }: { teacher: Teacher; terms: Terms }) {
  const t = useVerticalT();
  const { seesPay } = useAuthz();
  const textOf = useTermsText();
  const stored = termsOf(teacher);
  const isChanged = seesPay && (terms.type !== stored.type || (pays(terms) && terms.value !== stored.value));
  const { data: isOpen } = useOperation(
    () => (isChanged ? hasUnsettledDays(teacher) : undefined),
    [isChanged, teacher],
    { silent: true },
  );
  if (!isOpen) return null;
  return (
    <Banner tone="warning">
      <p>{t('commissions.changed.terms', { before: textOf(stored), after: textOf(terms) })}</p>
      <p>{t(pays(terms) ? 'commissions.changed.mend' : 'commissions.changed.keep_type')}</p>
    </Banner>
  );
}

interface ChangedGroupProps {
  group: GroupWithRelations;
  /** The form's current values. */
  values: { teacherId: string; monthlyFeeEgp: number | null };
}

export function ChangedGroup({ group, values: { teacherId, monthlyFeeEgp: fee } }: ChangedGroupProps) {
  const t = useVerticalT();
  const { seesPay } = useAuthz();
  const textOf = useTermsText();
  const money = useReportMoney();
  const isTaught = !!group.teacherId && group.occupancyCount > 0 && !!teacherId;
  const isHandedOn = teacherId !== group.teacherId;
  const isRepriced = group.monthlyFeeEgp !== null && fee !== group.monthlyFeeEgp;
  const isChanged = seesPay && isTaught && (isHandedOn || isRepriced);
  const { data: both } = useOperation(
    () => (isChanged ? readAffectedTeachers(group, teacherId) : undefined),
    [isChanged, group, teacherId],
    { silent: true },
  );
  if (!both) return null;
  const { before, after } = both;
  const countsFee = isRepriced && after.commissionType === 'percent';
  if (!isHandedOn && !countsFee) return null;
  return (
    <Banner tone="warning">
      {isHandedOn && (
        <p>
          {t('commissions.changed.teacher', { before: isolated(before.name), after: isolated(after.name) })}
        </p>
      )}
      {isHandedOn &&
        [before, after].map(teacher => (
          <p key={teacher.id}>
            {isolated(teacher.name)}: {textOf(termsOf(teacher))}
          </p>
        ))}
      {countsFee && (
        <p>
          {t('commissions.changed.fee', {
            before: money(group.monthlyFeeEgp ?? 0),
            after: fee === null ? '—' : money(fee),
          })}
        </p>
      )}
      <p>{t('commissions.changed.mend')}</p>
    </Banner>
  );
}

const termsOf = ({ commissionType, commission }: Teacher): Terms => ({
  type: commissionType,
  value: Number(commission),
});
const pays = ({ type }: Terms) => type !== 'none';

const hasUnsettledDays = async (teacher: Teacher) =>
  (await api.teachers.countGroups(teacher.id)) > 0 && !(await isSettled(teacher, keepsTerms));

type Keeps = (entry: CommissionEntry) => boolean;

/** Entries keep their terms if they are paid, or were settled after their period: those are rarely settled again. */
const keepsTerms: Keeps = ({ paidAt, periodEnd, settledAt }) => !!paidAt || periodEnd < localDay(settledAt);
const keepsGroups: Keeps = ({ periodEnd, settledAt }) => periodEnd <= localDay(settledAt);

/** Whether one of the teacher's entries covers everything until yesterday, and won't change. */
async function isSettled({ id }: Teacher, keeps: Keeps) {
  const entries = await api.commissions.listEntries({ teacherId: id });
  const yesterday = addDays(today(), -1);
  return entries.some(entry => entry.periodEnd >= yesterday && keeps(entry));
}

async function readAffectedTeachers(group: GroupWithRelations, teacherId: string) {
  const [before, after] = await Promise.all([
    api.teachers.get(group.teacherId as string),
    api.teachers.get(teacherId),
  ]);
  const earner = [before, after].find(teacher => teacher && pays(termsOf(teacher)));
  const keeps = teacherId === group.teacherId ? keepsTerms : keepsGroups;
  return before && after && earner && !(await isSettled(earner, keeps)) ? { before, after } : null;
}
