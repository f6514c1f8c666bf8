import { ArrowRight } from 'lucide-react';
import { useLanguage } from '../../../shell/contexts/language.tsx';
import type { api } from '../../../shell/data/api.ts';
import { formatDateTime } from '../../../shell/display/instants.ts';
import { Card, type Tone } from '../../../shell/kit/index.ts';
import { TierChip } from '../tier-look.tsx';

type Entry = Awaited<ReturnType<typeof api.memberships.getStudentHistory>>[number];

const TONES: Record<Entry['action'], Tone> = {
  assigned: 'success',
  promoted_auto: 'sky',
  paid: 'lavender',
  changed: 'info',
  expired: 'warning',
  cancelled: 'rose',
};

export function MembershipHistory({ entries }: { entries: Entry[] }) {
  const { t } = useLanguage();
  return (
    <Card title={t('memberships.history.title')}>
      {entries.length === 0 ? (
        <p className="muted">{t('memberships.history.empty')}</p>
      ) : (
        <ol className="ms-1 grid gap-4 border-s border-line">
          {entries.map(entry => (
            <MembershipHistoryEntry key={entry.id} {...entry} />
          ))}
        </ol>
      )}
    </Card>
  );
}

function MembershipHistoryEntry({ action, createdAt, fromTier, toTier, reason }: Entry) {
  const { t, language } = useLanguage();
  const known = action in TONES ? action : 'assigned';
  return (
    <li className="relative grid gap-0.5 ps-4">
      <i className={`dot tone-${TONES[known]} absolute -start-[4.5px] top-2`} />
      <p className="flex flex-wrap items-baseline gap-x-3">
        <b className="font-medium">{t(`memberships.history.action_${known}`)}</b>
        <span className="hint">{formatDateTime(createdAt, language)}</span>
      </p>
      <p className="flex items-center gap-2 text-sm text-ink-2">
        {fromTier ? <TierChip tier={fromTier} /> : '—'}
        <ArrowRight className="icon-sm" />
        {toTier ? <TierChip tier={toTier} /> : '—'}
      </p>
      {reason && (
        <p className="hint wrap-anywhere">
          <bdi>{reason}</bdi>
        </p>
      )}
    </li>
  );
}
