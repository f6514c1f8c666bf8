import type { SessionWithGroup } from '../../../host/handlers/attendance.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { formatInstant } from '../../shell/display/instants.ts';
import { Banner, Card, Ltr, StatusBadge } from '../../shell/kit/index.ts';
import { SessionCode } from './SessionCode.tsx';
import { SessionStatus } from './SessionStatus.tsx';
import { POLL_SECONDS, type RollCall } from './useRollCall.ts';

const LATEST = 10;
const METHOD_TONES = { manual: 'neutral', qr: 'info', code: 'warning' } as const;

export function LiveCard({ session, rollCall }: { session: SessionWithGroup; rollCall: RollCall }) {
  const t = useVerticalT();
  return (
    <Card title={t('attendance.live.title')} actions={<SessionStatus isOpen={session.status === 'open'} />}>
      {session.status === 'open' ? (
        <div className="grid grid-cols-1 gap-4">
          {session.method === 'manual' ? (
            <Banner tone="info">
              <p className="font-medium">{t('attendance.live.manual_title')}</p>
              {t('attendance.live.manual_help')}
            </Banner>
          ) : (
            <SessionCode key={session.id} session={session} />
          )}
          <LatestCheckins rollCall={rollCall} />
        </div>
      ) : (
        <p className="text-ink-2">{t('attendance.live.closed_message')}</p>
      )}
    </Card>
  );
}

function LatestCheckins({ rollCall: { roster, checkins, loading, error } }: { rollCall: RollCall }) {
  const t = useVerticalT();
  const latest = loading ? [] : checkins.slice(0, LATEST);
  return (
    <div className="border-line border-t pt-3">
      <div className="flex flex-wrap items-baseline justify-between gap-x-2">
        <h3 className="font-medium">{t('attendance.live.latest_checkins')}</h3>
        <p className="hint">{t('attendance.live.auto_refresh', { seconds: POLL_SECONDS })}</p>
      </div>
      {latest.length === 0 && !error && (
        <p className="pt-2 text-ink-3">
          {t(loading ? 'attendance.live.loading' : 'attendance.live.no_checkins')}
        </p>
      )}
      <ul>
        {latest.map(({ id, studentId, checkedInAt, method }) => (
          <li key={id} className="flex items-center gap-2 pt-2 text-sm">
            <span className="wrap-anywhere min-w-0 flex-1">
              {roster.find(student => student.id === studentId)?.fullName ?? '—'}
            </span>
            <span className="text-ink-2 text-xs">
              <Ltr>{formatInstant(checkedInAt, 'HH:mm:ss')}</Ltr>
            </span>
            <StatusBadge variant={METHOD_TONES[method] ?? 'warning'} className="min-w-14 justify-center">
              {method}
            </StatusBadge>
          </li>
        ))}
      </ul>
    </div>
  );
}
