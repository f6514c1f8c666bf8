import type { DashboardSummary } from '../../../host/handlers/dashboard.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { Card, cx } from '../../shell/kit/index.ts';

const PLACEHOLDERS = Array.from({ length: 4 }, () => ({ semester: '—', count: 0, changePct: 0 }));

export function SemesterComparisonCard({ semesterStats }: Pick<DashboardSummary, 'semesterStats'>) {
  const { t } = useLanguage();
  return (
    <Card
      flush
      title={t('dashboard.semester_comparison.title')}
      description={t('dashboard.semester_comparison.subtitle')}
    >
      <ul className="dashboard-semesters" dir="ltr">
        {(semesterStats.length ? semesterStats : PLACEHOLDERS).map(
          ({ semester, count, changePct }, position) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: rows have only names, which can repeat
            <li key={position}>
              <bdi className="muted max-w-full justify-self-start lines text-xs" title={semester}>
                {semester}
              </bdi>
              <p className="num flex items-baseline gap-2">
                <b className="font-semibold text-2xl">{count}</b>
                {changePct !== 0 && (
                  <span className={cx('text-sm', changePct > 0 ? 'text-success-ink' : 'text-danger-ink')}>
                    {changePct > 0 && '+'}
                    {changePct}%
                  </span>
                )}
              </p>
              <p className="muted text-xs">{t('dashboard.semester_comparison.enrolled_students')}</p>
            </li>
          ),
        )}
      </ul>
    </Card>
  );
}
