import { useLanguage } from '../../shell/contexts/language.tsx';
import { Skeleton } from '../../shell/kit/index.ts';

const blocks = (count: number, height: number) =>
  [1, 2, 3, 4].slice(0, count).map(key => <Skeleton key={key} height={height} borderRadius={12} />);

export function DashboardSkeleton() {
  const { t } = useLanguage();
  return (
    <div className="dashboard" role="status" aria-label={t('common.loading')}>
      <div className="grid h-19 content-center gap-2">
        <Skeleton width={180} height={28} />
        <Skeleton width={280} height={16} />
      </div>
      <div className="dashboard-row figures">{blocks(4, 122)}</div>
      <div className="dashboard-row halves">{blocks(2, 344)}</div>
      <div className="dashboard-row thirds">{blocks(3, 300)}</div>
    </div>
  );
}
