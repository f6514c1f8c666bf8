import { History } from 'lucide-react';
import { isTextKey } from '../../../common/texts.ts';
import type { CommissionAudit, CommissionEntry } from '../../../host/handlers/commissions.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { formatDateTime } from '../../shell/display/instants.ts';
import { Ltr, type Tone } from '../../shell/kit/index.ts';
import { useReportMoney } from './money.ts';

const AUDIT_ACTION_COLORS: Record<string, Tone> = {
  settled: 'info',
  adjusted: 'warning',
  paid: 'success',
  unpaid: 'rose',
  notes_changed: 'neutral',
  deleted: 'danger',
};

/** Loaded by teacher and period, so that it includes earlier entries that were deleted. */
export function CommissionHistory({
  entry: { teacherId, periodStart, periodEnd },
}: {
  entry: CommissionEntry;
}) {
  const { t } = useLanguage();
  const { data: records = [], loading } = useOperation(
    () => api.commissions.listAudit({ teacherId, periodStart, periodEnd }),
    [teacherId, periodStart, periodEnd],
    { silent: true },
  );
  const { data: users = [] } = useOperation(api.users.list, [], { silent: true });
  return (
    <section className="text-sm">
      <h3 className="mb-2 flex items-center gap-2">
        <History className="icon-sm" />
        {t('reports.commissions.history')}
      </h3>
      {records.length === 0 && (
        <p className="muted">{t(loading ? 'common.loading' : 'reports.commissions.history_empty')}</p>
      )}
      <ul className="grid gap-2">
        {records.map(record => (
          <HistoryLine key={record.id} {...record} who={users.find(({ id }) => id === record.userId)?.name} />
        ))}
      </ul>
    </section>
  );
}

function HistoryLine({ who, ...record }: CommissionAudit & { who?: string | null }) {
  const { action, beforeValue, afterValue, createdAt, userId } = record;
  const { t, language, isRTL } = useLanguage();
  const money = useReportMoney();
  const key = `reports.commissions.audit_action.${action}` as const;
  const amounts = [beforeValue, afterValue].filter(amount => amount !== null).map(money);
  return (
    <li className={`tone-${AUDIT_ACTION_COLORS[action] ?? 'neutral'} flex gap-2.5 ps-0.5`}>
      <i className="dot mt-1.5" />
      <div>
        <p>
          {isTextKey(key) ? t(key) : key}
          {(beforeValue !== null || action === 'paid') &&
            amounts.length > 0 &&
            ` (${amounts.join(isRTL ? ' ← ' : ' → ')})`}
        </p>
        <p className="faint text-xs">
          {formatDateTime(createdAt, language)}
          {userId && (
            <>
              {' · '}
              <span title={who ?? undefined}>
                <Ltr>{userId.slice(0, 8)}…</Ltr>
              </span>
            </>
          )}
        </p>
      </div>
    </li>
  );
}
