import { CircleCheck, type LucideIcon, Unplug } from 'lucide-react';
import type { ReactNode } from 'react';
import { now } from '../../../common/clock.ts';
import type { Integration } from '../../../host/handlers/integrations.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { isolated } from '../../shell/display/format.ts';
import { formatSystemDateTime } from '../../shell/display/instants.ts';
import { Banner, Button, Card, LoadingState, Ltr, StatusBadge } from '../../shell/kit/index.ts';
import type { Connection } from './useConnection.ts';

const ACCOUNT_LABELS = {
  zoom: 'settings.integrations.zoom.account_id_label',
  teams: 'settings.integrations.teams.tenant_id_label',
} as const;

interface ConnectionCardProps {
  connection: Connection;
  icon: LucideIcon;
  badge?: ReactNode;
  notice?: ReactNode;
  /** The form to connect, shown while the centre isn't connected or the form is half-filled. */
  children: ReactNode;
  isHalfFilled: boolean;
}

export function ConnectionCard({
  connection,
  icon,
  badge,
  notice,
  children,
  isHalfFilled,
}: ConnectionCardProps) {
  const t = useVerticalT();
  const { provider, row, connected, loading } = connection;
  const title = t(`settings.integrations.${provider}.title`);

  return (
    <Card
      aria-label={title}
      icon={icon}
      tone="info"
      title={
        <span className="flex items-center gap-2">
          {title}
          {badge}
        </span>
      }
      description={t(`settings.integrations.${provider}.subtitle`)}
      actions={
        connected && (
          <StatusBadge variant="success" icon={CircleCheck}>
            {t(`settings.integrations.${provider}.status_connected`)}
          </StatusBadge>
        )
      }
    >
      <div className="form">
        {notice}
        {loading && !isHalfFilled && <LoadingState />}
        {!loading && connected && row && <Status connection={connection} row={row} />}
        {(isHalfFilled || !(loading || connected)) && children}
      </div>
    </Card>
  );
}

function Status({ connection: { provider, disconnect }, row }: { connection: Connection; row: Integration }) {
  const t = useVerticalT();
  const { accountId, lastEventAt, subscriptionExpiresAt, lastError } = row;
  const lack = whatIsMissing(row);
  return (
    <>
      <dl className="grid gap-4 sm:grid-cols-2">
        <div>
          <dt className="hint">{t(ACCOUNT_LABELS[provider])}</dt>
          <dd className="break-all font-mono">
            <bdi>{accountId}</bdi>
          </dd>
        </div>
        <div>
          <dt className="hint">{t(`settings.integrations.${provider}.last_event_label`)}</dt>
          <dd>
            {lastEventAt ? (
              <Ltr>{formatSystemDateTime(lastEventAt)}</Ltr>
            ) : (
              t(`settings.integrations.${provider}.no_events_yet`)
            )}
          </dd>
        </div>
      </dl>
      {lack && (
        <Banner tone="warning">
          {t(lack, { date: isolated(formatSystemDateTime(subscriptionExpiresAt)) })}
        </Banner>
      )}
      {subscriptionExpiresAt && !lack && (
        <p className="hint">
          {t('settings.integrations.teams.subscription_renews', {
            date: isolated(formatSystemDateTime(subscriptionExpiresAt)),
          })}
        </p>
      )}
      {lastError && (
        <Banner tone="warning">
          {t(`settings.integrations.${provider}.last_error_label`)}:
          <p dir="ltr" className="wrap-anywhere">
            {lastError}
          </p>
        </Banner>
      )}
      <div className="flex items-center justify-between gap-4 border-line border-t pt-4">
        <p className="muted">{!lack && t(`settings.integrations.${provider}.pro_features`)}</p>
        <Button icon={Unplug} className="flex-none" onClick={disconnect}>
          {t(`settings.integrations.${provider}.disconnect`)}
        </Button>
      </div>
    </>
  );
}

/** Reasons why no attendance is recorded although the centre is connected. */
function whatIsMissing({ provider, hasWebhookSecret, subscriptionExpiresAt }: Integration) {
  if (provider === 'zoom')
    return hasWebhookSecret ? undefined : 'settings.integrations.zoom.no_webhook_secret';
  const isExpired = subscriptionExpiresAt && new Date(subscriptionExpiresAt) < now();
  return isExpired ? 'settings.integrations.teams.subscription_expired' : undefined;
}
