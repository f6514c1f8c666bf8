import { ChartLine } from 'lucide-react';
import { useMemo } from 'react';
import { now } from '../../../common/clock.ts';
import type { DashboardSummary } from '../../../host/handlers/dashboard.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { Card, TrendChart } from '../../shell/kit/index.ts';
import { NothingYet } from './NothingYet.tsx';

type Growth = DashboardSummary['growthData'];

/** The host names the months in English. The last row is the current month. */
function inArabic(growth: Growth) {
  const today = now();
  return growth.map((row, position) => {
    const first = new Date(today.getFullYear(), today.getMonth() - (growth.length - 1 - position));
    return { ...row, month: first.toLocaleDateString('ar-EG', { month: 'long' }) };
  });
}

export function StudentGrowthChart({ growthData }: { growthData: Growth }) {
  const { t, language } = useLanguage();
  const months = useMemo(
    () => (language === 'ar' ? inArabic(growthData) : growthData),
    [growthData, language],
  );
  return (
    <Card title={t('dashboard.growth.title')} description={t('dashboard.growth.subtitle')}>
      {growthData.some(month => month.students > 0) ? (
        <TrendChart data={months} field="students" name={t('dashboard.growth.metric_students')} />
      ) : (
        <NothingYet icon={ChartLine}>{t('dashboard.no_data')}</NothingYet>
      )}
    </Card>
  );
}
