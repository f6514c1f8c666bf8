import { Play, Wallet } from 'lucide-react';
import { useEffect, useRef } from 'react';
import type { CommissionEntry } from '../../../host/handlers/commissions.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { differ } from '../../shell/data/changes.ts';
import { useForm } from '../../shell/data/form.ts';
import { currentMonthRange, previousMonthRange } from '../../shell/display/date-ranges.ts';
import { isolated } from '../../shell/display/format.ts';
import {
  Banner,
  Button,
  Card,
  DateInput,
  EmptyState,
  Field,
  isWriting,
  LoadingState,
  Ltr,
  useConfirm,
  useSelection,
} from '../../shell/kit/index.ts';
import { ExportButton } from '../../shell/layout/ExportButton.tsx';
import { Pending } from '../../shell/layout/Pending.tsx';
import { CommissionEntryCard } from './CommissionEntryCard.tsx';
import { CommissionFigures } from './CommissionFigures.tsx';
import { sheetOfLedger } from './export.ts';
import { nameOf, OtherPeriods } from './OtherPeriods.tsx';
import { SemesterWarnings } from './SemesterWarnings.tsx';
import { SettledEarly } from './SettledEarly.tsx';
import { loadLedger, useLedger } from './useLedger.ts';

const isReversed = ({ start, end }: { start: string; end: string }) => !!end && end < start;

export function CommissionsTab() {
  const t = useVerticalT();
  const confirm = useConfirm();
  const form = useForm({
    initial: previousMonthRange(),
    guarded: false,
    rules: range => ({ end: isReversed(range) && 'reports.commissions.invalid_range' }),
    async save({ start, end }) {
      const period = { periodStart: start, periodEnd: end };
      const { entries, otherPayments } = await loadLedger(period); // a colleague may have settled a part
      if (entries.length > 0 && !(await confirmResettle(entries))) return false;
      if (entries.length === 0 && otherPayments.length > 0 && !(await confirmOverlap())) return false;
      return api.commissions.settle(period);
    },
    done: ({ settled }) => ({ key: 'reports.commissions.settled_n', params: { n: settled } }),
    after: () => reload(),
  });
  const period = form.values;
  const { ledger, error, loading, reload, loadSaved, actions } = useLedger(period);
  const opened = useSelection();
  const entries = ledger?.entries ?? [];
  const hasFailed = !!error && !loading;
  // Nothing is settled before the period's entries are shown.
  const isUnknown = loading || !period.start || !period.end || hasFailed;

  // A window that was left open moves on to the month that is now due, unless somebody has chosen or begun something.
  const due = previousMonthRange();
  const lastDue = useRef(due);
  useEffect(() => {
    if (due.start === lastDue.current.start) return;
    const isChosen = differ(period, lastDue.current);
    lastDue.current = due;
    if (!isChosen && opened.ids.length === 0 && !isWriting()) form.set(due);
  });

  function confirmResettle(settled: CommissionEntry[]) {
    const paid = settled.filter(entry => entry.paidAt);
    return confirm({
      title: t('reports.commissions.confirm_resettle_title'),
      body: [
        <p key="period" className="font-medium text-ink">
          <Ltr>{nameOf(period)}</Ltr>
        </p>,
        <p key="entries">
          {paid.length
            ? t('reports.commissions.confirm_resettle_paid', { n: paid.length })
            : t('reports.commissions.confirm_resettle_body', { n: settled.length })}
        </p>,
      ],
      confirmText: t('reports.commissions.settle'),
    });
  }
  const confirmOverlap = () =>
    confirm({
      title: t('reports.commissions.confirm_overlap_title', {
        period: isolated(nameOf(period)),
      }),
      body: t('reports.commissions.confirm_overlap_body'),
      confirmText: t('reports.commissions.settle'),
      careful: true,
    });

  return (
    <>
      <Card>
        <div className="flex flex-wrap items-end gap-2 [&>.field]:w-40">
          <Field label={t('reports.commissions.period_start')}>
            <DateInput {...form.bind('start')} />
          </Field>
          <Field label={t('reports.commissions.period_end')}>
            <DateInput {...form.bind('end')} />
          </Field>
          <Button variant="ghost" onClick={() => form.set(previousMonthRange())}>
            {t('reports.commissions.last_month')}
          </Button>
          <Button variant="ghost" onClick={() => form.set(currentMonthRange())}>
            {t('reports.commissions.this_month')}
          </Button>
          <div className="ms-auto flex gap-2">
            <Button
              variant="primary"
              icon={Play}
              busy={form.busy}
              disabled={!form.busy && isUnknown}
              onClick={form.submit}
            >
              {t('reports.commissions.settle')}
            </Button>
            <ExportButton
              fileName={`commissions_${ledger?.period.periodStart}_to_${ledger?.period.periodEnd}.csv`}
              rows={() => loadSaved().then(saved => saved && sheetOfLedger(saved, t))}
              disabled={entries.length === 0}
            >
              CSV
            </ExportButton>
          </div>
        </div>
        <p className="muted mt-3 text-sm">{t('reports.commissions.help_text')}</p>
        <p className="muted mt-1 text-sm">{t('reports.commissions.as_of_today')}</p>
      </Card>

      {isReversed(period) && <Banner tone="warning">{t('reports.commissions.invalid_range')}</Banner>}
      {hasFailed && <Pending operation={{ error, loading, reload }} />}
      {ledger && !isUnknown && <SettledEarly {...ledger} onSettle={form.submit} />}
      {ledger && (
        <>
          <OtherPeriods
            text="other_periods"
            payments={ledger.otherPayments}
            unsettled={entries.length === 0 ? ledger.period : undefined}
            onChoose={form.set}
          />
          <OtherPeriods text="unpaid_beside" payments={ledger.paymentsBeside} onChoose={form.set} />
        </>
      )}
      {ledger && ledger.summary.totalEntries > 0 && <CommissionFigures {...ledger} />}
      {ledger && <SemesterWarnings {...ledger} />}
      {loading && <LoadingState />}
      {!loading && !error && entries.length === 0 && (
        <Card flush>
          <EmptyState
            icon={Wallet}
            title={t('reports.commissions.empty_title')}
            description={t('reports.commissions.empty_subtitle')}
          />
        </Card>
      )}
      {!loading && entries.length > 0 && (
        <div className="flex flex-col gap-2">
          {entries.map(entry => (
            <CommissionEntryCard
              key={entry.id}
              entry={entry}
              payment={ledger?.payments.find(({ id }) => id === entry.id)}
              actions={actions}
              isOpen={opened.has(entry.id)}
              onToggle={() => opened.toggle(entry.id)}
            />
          ))}
        </div>
      )}
    </>
  );
}
