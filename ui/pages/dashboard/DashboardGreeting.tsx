import { now } from '../../../common/clock.ts';
import { useBranch } from '../../shell/contexts/branch.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { useUser } from '../../shell/contexts/session.tsx';

export function DashboardGreeting() {
  const { t } = useLanguage();
  const user = useUser();
  const { branchFilter } = useBranch();
  const name = user?.name || user?.email?.split('@')[0];
  const hour = now().getHours();
  const greeting = t(`dashboard.greeting_${hour < 12 ? 'morning' : hour < 18 ? 'afternoon' : 'evening'}`);
  return (
    <header>
      <p className="muted">{name ? t('dashboard.greeting_with_name', { greeting, name }) : greeting}</p>
      <h1 className="text-2xl">{t('dashboard.title')}</h1>
      <p className="muted">
        {t('dashboard.subtitle_today')} {branchFilter && t('dashboard.all_branches')}
      </p>
    </header>
  );
}
