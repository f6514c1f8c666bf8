import type { CommissionEntry } from '../../../host/handlers/commissions.ts';
import type { Period } from '../../../host/lib/commissions/months.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useDelete } from '../../shell/data/delete.ts';
import { refuse, useAction, useOperation } from '../../shell/data/operations.ts';
import type { DateRange } from '../../shell/display/date-ranges.ts';

export type Ledger = Awaited<ReturnType<typeof loadLedger>>;
export type EntryActions = ReturnType<typeof useLedger>['actions'];

async function loadLedger(period: Period) {
  const [entries, summary] = await Promise.all([
    api.commissions.listEntries(period),
    api.commissions.listSummary(period),
  ]);
  return { period, entries, summary };
}

/**
 * The entries of a period, and what staff do with one. While a day is missing or a load has failed the last
 * entries stand, so the ledger carries its own period.
 */
export function useLedger({ start, end }: DateRange) {
  const t = useVerticalT();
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
    const summary = await api.commissions.listSummary({ periodStart, periodEnd });
    setData(shown =>
      shown.period.periodStart === periodStart && shown.period.periodEnd === periodEnd
        ? { ...shown, summary }
        : shown,
    );
  }

  const replace = (stored: Period & Partial<CommissionEntry>) =>
    revise(stored, entries =>
      entries.map(entry => (entry.id === stored.id ? { ...entry, ...stored } : entry)),
    );

  async function update({ id }: CommissionEntry, patch: { adjustment?: number; paid?: boolean }) {
    const updated = await api.commissions.updateEntry({ id, patch });
    await replace(updated);
    return updated;
  }

  /** Of two desks that want to pay a teacher, the second hears of the first before the money is handed over. */
  async function payOrUndo(entry: CommissionEntry) {
    const entries = await api.commissions.listEntries({ teacherId: entry.teacherId });
    const stored = entries.find(({ id }) => id === entry.id);
    if (!stored || !stored.paidAt === !entry.paidAt) return update(entry, { paid: !entry.paidAt });
    await replace(stored);
    refuse('reports.commissions.paid_meanwhile');
  }

  const actions = {
    adjust: useAction((entry: CommissionEntry, adjustment: number) => update(entry, { adjustment })),
    togglePaid: useAction(payOrUndo, {
      done: ({ paidAt }) => (paidAt ? 'reports.commissions.toast_paid' : 'reports.commissions.toast_unpaid'),
    }),
    remove: useDelete({
      question: ({ teacherName }: CommissionEntry) => ({
        title: t('reports.commissions.confirm_delete_title'),
        body: t('reports.commissions.confirm_delete_body', { name: teacherName }),
      }),
      remove: ({ id }) => api.commissions.deleteEntry(id),
      failed: 'commissions.toast.delete_failed',
      after: (_, deleted) => revise(deleted, entries => entries.filter(({ id }) => id !== deleted.id)),
    }),
  };
  return { ...load, ledger, actions };
}
