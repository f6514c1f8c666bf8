import { type LucideIcon, Search } from 'lucide-react';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { Card, EmptyState } from '../../shell/kit/index.ts';

export const EmptyCard = ({ icon, title }: { icon: LucideIcon; title: string }) => (
  <Card flush>
    <EmptyState icon={icon} title={title} />
  </Card>
);

export function NoResults() {
  const t = useVerticalT();
  return <EmptyCard icon={Search} title={t('reports.controls.no_results')} />;
}
