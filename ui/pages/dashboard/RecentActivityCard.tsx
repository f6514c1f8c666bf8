import { History } from 'lucide-react';
import type { ActivityEntry } from '../../../host/handlers/activity.ts';
import { useLanguage, useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { formatRelativeTime } from '../../shell/display/format.ts';
import { Avatar, Card, IconTile, Skeleton } from '../../shell/kit/index.ts';
import { activityActionStyle, describeActivity, useSharedNames } from '../activity/index.ts';
import { MoreLink } from './MoreLink.tsx';
import { NothingYet } from './NothingYet.tsx';

const listRecent = () => api.activity.listRecent({ limit: 8 });

export function RecentActivityCard() {
  const { t } = useLanguage();
  const { data: entries, error } = useOperation(listRecent, [], {
    failed: 'dashboard.recent_activity.load_failed',
    silent: true,
    keepPrevious: true,
    perLanguage: true,
  });
  const addressOf = useSharedNames();
  return (
    <Card
      flush
      icon={History}
      title={t('dashboard.recent_activity.title')}
      description={t('dashboard.recent_activity.subtitle')}
      actions={<MoreLink to="/activity">{t('dashboard.recent_activity.view_all')}</MoreLink>}
    >
      {error ? (
        <p className="m-auto p-8 text-danger-ink">{error}</p>
      ) : entries?.length === 0 ? (
        <NothingYet icon={History}>{t('dashboard.recent_activity.empty')}</NothingYet>
      ) : (
        <ul className="dashboard-list">
          {entries?.map(entry => <ActivityLine key={entry.id} entry={entry} address={addressOf(entry)} />) ??
            [1, 2, 3, 4, 5].map(key => (
              <li key={key}>
                <Skeleton height={42} />
              </li>
            ))}
        </ul>
      )}
    </Card>
  );
}

function ActivityLine({ entry, address }: { entry: ActivityEntry; address: string | null }) {
  const t = useVerticalT();
  const user = entry.userName || entry.userEmail;
  const deed = describeActivity(entry.action, entry.description, t);
  return (
    <li className="flex items-center gap-3">
      <IconTile {...activityActionStyle(entry.action)} />
      <div className="min-w-0 flex-1">
        <p className="lines">
          <bdi className="font-medium">{user || t('dashboard.recent_activity.unknown_user')}</bdi>
          {address && (
            <>
              {' '}
              <bdi className="muted">{address}</bdi>
            </>
          )}
          {deed && <span className="muted"> · {deed}</span>}
        </p>
        <small>{formatRelativeTime(entry.createdAt, t)}</small>
      </div>
      <Avatar name={user} size="sm" tone="neutral" />
    </li>
  );
}
