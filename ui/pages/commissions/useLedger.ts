import { useRef } from 'react';
import type { CommissionEntry } from '../../../host/handlers/commissions.ts';
import type { Period } from '../../../host/lib/commissions/months.ts';
import { useLanguage, useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useDelete } from '../../shell/data/delete.ts';
import { useAction, useOperation } from '../../shell/data/operations.ts';
import type { DateRange } from '../../shell/display/date-ranges.ts';
import { isolated } from '../../shell/display/format.ts';
import { formatDate } from '../../shell/display/instants.ts';
import { useReportMoney } from './money.ts';

export type Ledger = Awaited<ReturnType<typeof loadLedger>>;
type Seen = Pick<CommissionEntry, 'id' | 'paidAt' | 'netAmount'>;
export type EntryActions = ReturnType<typeof useLedger>['actions'];

async function loadLedger(period: Period) {
  const [entries, totals] = await Promise.all([api.commissions.listEntries(period), loadTotals(period)]);
  return { period, entries, ...totals };
}

async function loadTotals(period: Period) {
  const [summary, payments] = await Promise.all([
    api.commissions.listSummary(period),
    api.commissions.listPayments(period),
  ]);
  const isOwn = (payment: Period) =>
    payment.periodStart === period.periodStart && payment.periodEnd === period.periodEnd;
  return {
    summary,
    payments: payments.filter(isOwn),
    /** Of other periods that share days with this one. */
    otherPayments: payments.filter(payment => !isOwn(payment)),
  };
}

/**
 * The entries of a period, and what staff do with one. While a day is missing or a load has failed the last
 * entries stand, so the ledger carries its own period.
 */
export function useLedger({ start, end }: DateRange) {
  const t = useVerticalT();
  const { language } = useLanguage();
  const money = useReportMoney();
  const {
    data: ledger,
    setData,
    ...load
  } = useOperation(
    () => (start && end ? loadLedger({ periodStart: start, periodEnd: end }) : undefined),
    [start, end],
    { keepPrevious: true },
  );

  /** Changes the list in place, and reads only the totals again. */
  async function revise(
    { periodStart, periodEnd }: Period,
    change: (entries: CommissionEntry[]) => CommissionEntry[],
  ) {
    setData(shown => ({ ...shown, entries: change(shown.entries) }));
    const totals = await loadTotals({ periodStart, periodEnd });
    setData(shown =>
      shown.period.periodStart === periodStart && shown.period.periodEnd === periodEnd
        ? { ...shown, ...totals }
        : shown,
    );
  }

  const replace = (stored: Period & Partial<CommissionEntry>) =>
    revise(stored, entries =>
      entries.map(entry => (entry.id === stored.id ? { ...entry, ...stored } : entry)),
    );

  const updating = useRef<{ id: string; done: Promise<Seen | false> }>(undefined);

  /**
   * Refused if a colleague has paid, adjusted or settled meanwhile: money is handed over by what the screen shows. What
   * this person did to the entry just before is waited for: a press on its button leaves the adjustment's field.
   */
  async function update(entry: Seen, patch: { adjustment?: number; paid?: boolean }) {
    const { id } = entry;
    const former = updating.current?.id === id ? updating.current.done.catch(() => false as const) : entry;
    const send = async () => {
      const latest = await former;
      if (!latest) return false;
      const seen = { paid: Boolean(latest.paidAt), netAmount: latest.netAmount };
      return api.commissions.updateEntry({ id, patch, seen });
    };
    const own = { id, done: send() };
    updating.current = own;
    try {
      const updated = await own.done;
      if (updated) await replace(updated);
      return updated;
    } finally {
      if (updating.current === own) updating.current = undefined;
    }
  }

  /** A payment goes with its entry: it would stand as unpaid once it is settled again. */
  async function describeLoss({ id, teacherName, periodStart, periodEnd }: CommissionEntry) {
    const payments = await api.commissions.listPayments({ periodStart, periodEnd });
    const { handedOver = null, paidAt = null } = payments.find(payment => payment.id === id) ?? {};
    if (handedOver === null) return t('reports.commissions.confirm_delete_body', { name: teacherName });
    return t('reports.commissions.confirm_delete_paid', {
      name: isolated(teacherName),
      amount: money(handedOver),
      date: formatDate(paidAt, language),
    });
  }

  const actions = {
    adjust: useAction((entry: CommissionEntry, adjustment: number) => update(entry, { adjustment })),
    togglePaid: useAction((entry: CommissionEntry) => update(entry, { paid: !entry.paidAt }), {
      done: ({ paidAt }) => (paidAt ? 'reports.commissions.toast_paid' : 'reports.commissions.toast_unpaid'),
    }),
    remove: useDelete({
      question: async (entry: CommissionEntry) => ({
        title: t('reports.commissions.confirm_delete_title'),
        body: await describeLoss(entry),
      }),
      remove: ({ id }) => api.commissions.deleteEntry(id),
      failed: 'commissions.toast.delete_failed',
      after: (_, deleted) => revise(deleted, entries => entries.filter(({ id }) => id !== deleted.id)),
    }),
  };
  return { ...load, ledger, actions };
}
