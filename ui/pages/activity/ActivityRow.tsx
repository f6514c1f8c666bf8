import type { ActivityEntry } from '../../../host/handlers/activity.ts';
import { useLanguage, useVerticalT } from '../../shell/contexts/language.tsx';
import { formatRelativeTime } from '../../shell/display/format.ts';
import { formatDateTime } from '../../shell/display/instants.ts';
import { Avatar, IconTile } from '../../shell/kit/index.ts';
import { activityActionStyle, activitySubject, describeActivity } from './entry.ts';
import './activity.css';

export function ActivityRow({ entry, address }: { entry: ActivityEntry; address: string | null }) {
  const t = useVerticalT();
  const { language } = useLanguage();
  const { action, description, createdAt } = entry;
  const actor = entry.userName || entry.userEmail || t('activity.system_user');
  const subject = activitySubject(entry);
  return (
    <li className="activity-row">
      <IconTile {...activityActionStyle(action)} />
      <div className="min-w-0 flex-1">
        <p className="flex flex-wrap items-center gap-x-2">
          <bdi className="lines font-medium">{actor}</bdi>
          {address && <bdi className="muted text-sm">{address}</bdi>}
          <code className="badge code tone-neutral" dir="ltr">
            {action}
          </code>
        </p>
        {description && (
          <p className="muted text-sm">
            {describeActivity(action, description, t)}
            {subject && (
              <>
                {' '}
                · <bdi>{subject}</bdi>
              </>
            )}
          </p>
        )}
      </div>
      <span className="faint whitespace-nowrap text-xs" title={formatDateTime(createdAt, language)}>
        {formatRelativeTime(createdAt, t)}
      </span>
      <Avatar name={actor} size="sm" tone="neutral" />
    </li>
  );
}
