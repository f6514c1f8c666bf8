import { CircleCheck } from 'lucide-react';
import { Link } from 'react-router-dom';
import { isTextKey } from '../../../common/texts.ts';
import type { DashboardSummary } from '../../../host/handlers/dashboard.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { Card, StatusBadge } from '../../shell/kit/index.ts';
import { MoreLink } from './MoreLink.tsx';
import { NothingYet } from './NothingYet.tsx';

type Request = DashboardSummary['pendingRequests'][number];

export function PendingRequestsCard({ requests, total }: { requests: Request[]; total: number }) {
  const { t } = useLanguage();
  return (
    <Card
      flush
      title={
        <span className="flex items-center gap-2">
          {t('dashboard.pending_requests.title')}
          {total > 0 && <StatusBadge variant="peach">{total}</StatusBadge>}
        </span>
      }
      description={t('dashboard.pending_requests.subtitle')}
      actions={<MoreLink to="/booking-requests">{t('dashboard.view_all')}</MoreLink>}
    >
      {requests.length === 0 ? (
        <NothingYet icon={CircleCheck}>{t('dashboard.pending_requests.empty')}</NothingYet>
      ) : (
        <div className="dashboard-list">
          {requests.map(request => (
            <RequestLine key={request.id} {...request} />
          ))}
        </div>
      )}
    </Card>
  );
}

function RequestLine({ studentName, subjectName, groupName, paymentMethod }: Request) {
  const { t, isRTL } = useLanguage();
  const methodKey = `dashboard.pending_requests.method.${paymentMethod}` as const;
  return (
    <Link to="/booking-requests" className="flex items-center gap-3 -outline-offset-2 hover:bg-hover">
      <div className="min-w-0 flex-1">
        <b>{studentName}</b>
        <small>
          <bdi>{subjectName || (groupName ? '' : '—')}</bdi>
          {subjectName && groupName && (isRTL ? ' ← ' : ' → ')}
          <bdi>{groupName}</bdi>
        </small>
      </div>
      {paymentMethod && <StatusBadge>{isTextKey(methodKey) ? t(methodKey) : paymentMethod}</StatusBadge>}
    </Link>
  );
}
