import { ChartPie } from 'lucide-react';
import { percentOf } from '../../../common/percent.ts';
import type { DashboardSummary } from '../../../host/handlers/dashboard.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { Card, DonutChart, Ltr } from '../../shell/kit/index.ts';
import { NothingYet } from './NothingYet.tsx';

export function ReturningVsNewChart({
  returningCount,
  newCount,
}: Pick<DashboardSummary, 'returningCount' | 'newCount'>) {
  const { t } = useLanguage();
  const total = returningCount + newCount;
  const slices = [
    { name: t('dashboard.returning_vs_new.returning'), value: returningCount, fill: 'var(--lavender)' },
    { name: t('dashboard.returning_vs_new.new'), value: newCount, fill: 'var(--mint)' },
  ];
  return (
    <Card
      title={t('dashboard.returning_vs_new.title')}
      description={t('dashboard.returning_vs_new.subtitle')}
    >
      {total === 0 ? (
        <NothingYet icon={ChartPie}>{t('dashboard.returning_vs_new.empty')}</NothingYet>
      ) : (
        <div className="my-auto">
          <DonutChart slices={slices} height={170} innerRadius={48} outerRadius={70} paddingAngle={4} />
          <ul className="mt-2 flex justify-center gap-5">
            {slices.map(({ name, value, fill }) => (
              <li key={name} className="flex items-center gap-2">
                <i className="dot" style={{ background: fill }} />
                <span className="muted">{name}</span>
                <b className="font-semibold">
                  <Ltr>{percentOf(value, total)}%</Ltr>
                </b>
              </li>
            ))}
          </ul>
        </div>
      )}
    </Card>
  );
}
