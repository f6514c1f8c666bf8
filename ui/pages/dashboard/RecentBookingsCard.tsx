import { BookmarkCheck } from 'lucide-react';
import type { DashboardSummary } from '../../../host/handlers/dashboard.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { Card } from '../../shell/kit/index.ts';
import { MoreLink } from './MoreLink.tsx';
import { NothingYet } from './NothingYet.tsx';

export function RecentBookingsCard({ recentBookings }: Pick<DashboardSummary, 'recentBookings'>) {
  const { t } = useLanguage();
  return (
    <Card
      flush
      title={t('dashboard.recent_bookings.title')}
      description={t('dashboard.recent_bookings.subtitle')}
    >
      {recentBookings.length === 0 ? (
        <NothingYet icon={BookmarkCheck}>{t('dashboard.recent_bookings.empty')}</NothingYet>
      ) : (
        <ul className="dashboard-list flex-1">
          {recentBookings.map(({ studentName, subject, group }, position) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: rows have only names, which can repeat
            <li key={position}>
              <b>{studentName}</b>
              <small>
                <bdi>{subject || '—'}</bdi> · <bdi>{group || '—'}</bdi>
              </small>
            </li>
          ))}
        </ul>
      )}
      <footer className="border-line border-t px-4 py-2.5">
        <MoreLink to="/bookings">{t('dashboard.recent_bookings.view_all')}</MoreLink>
      </footer>
    </Card>
  );
}
