import { localDay, today } from '../../../common/day.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { isolated } from '../../shell/display/format.ts';
import { formatDay } from '../../shell/display/instants.ts';
import { Banner, Button } from '../../shell/kit/index.ts';
import type { Ledger } from './useLedger.ts';

interface SettledEarlyProps extends Pick<Ledger, 'period' | 'entries'> {
  onSettle?: () => unknown;
}

/** The last lessons may be missing in a period that was last settled before its end. */
export function SettledEarly({ period, entries, onSettle }: SettledEarlyProps) {
  const t = useVerticalT();
  if (period.periodEnd >= today()) {
    const isByLesson = entries.some(({ commissionType }) => commissionType === 'fixed_per_lesson');
    return isByLesson && <Banner tone="info">{t('reports.commissions.paid_by_lesson')}</Banner>;
  }
  // The latest counts: the entry of a teacher who no longer has a commission keeps its old date.
  const day = entries
    .map(({ settledAt }) => localDay(settledAt))
    .sort()
    .at(-1);
  if (!day || day > period.periodEnd) return null;
  const again = onSettle && (
    <Button size="sm" onClick={onSettle}>
      {t('reports.commissions.settle_again')}
    </Button>
  );
  return (
    <Banner tone="warning" action={again}>
      {t('reports.commissions.settled_early', { date: isolated(formatDay(day)) })}
    </Banner>
  );
}
