import { ChartLine } from 'lucide-react';
import type { DashboardSummary } from '../../../host/handlers/dashboard.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { Card, TrendChart } from '../../shell/kit/index.ts';
import { NothingYet } from './NothingYet.tsx';

export function StudentGrowthChart({ growthData }: Pick<DashboardSummary, 'growthData'>) {
  const { t } = useLanguage();
  return (
    <Card title={t('dashboard.growth.title')} description={t('dashboard.growth.subtitle')}>
      {growthData.some(month => month.students > 0) ? (
        <TrendChart data={growthData} field="students" name={t('dashboard.growth.metric_students')} />
      ) : (
        <NothingYet icon={ChartLine}>{t('dashboard.no_data')}</NothingYet>
      )}
    </Card>
  );
}
