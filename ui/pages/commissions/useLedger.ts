import { useRef } from 'react';
import { openOf } from '../../../common/commissions.ts';
import { addDays, addMonths, today } from '../../../common/day.ts';
import type { CommissionEntry } from '../../../host/handlers/commissions.ts';
import type { Period } from '../../../host/lib/commissions/months.ts';
import { useLanguage, useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useDelete } from '../../shell/data/delete.ts';
import { useAction, useOperation } from '../../shell/data/operations.ts';
import type { DateRange } from '../../shell/display/date-ranges.ts';
import { isolated } from '../../shell/display/format.ts';
import { formatDate, formatDay } from '../../shell/display/instants.ts';
import { useConfirm } from '../../shell/kit/index.ts';
import { useReportMoney } from './money.ts';

export type Ledger = Awaited<ReturnType<typeof loadLedger>>;
export type ShownLedger = Awaited<ReturnType<typeof loadShown>>;
type Seen = Pick<CommissionEntry, 'id' | 'paidAt' | 'netAmount' | 'adjustment'>;
export type EntryActions = ReturnType<typeof useLedger>['actions'];

export async function loadLedger(period: Period) {
  const [entries, totals] = await Promise.all([api.commissions.listEntries(period), loadTotals(period)]);
  return { period, entries, ...totals };
}

/** With what the warnings above the entries need: if they came later, the entries would move under the hand. */
async function loadShown(period: Period) {
  const [ledger, groups, calls] = await Promise.all([
    loadLedger(period),
    api.groups.listAll(),
    api.commissions.listCalledGroups(wholeMonthsOf(period)),
  ]);
  return { ...ledger, groups, calls };
}

const stateOf = ({ paidAt, netAmount }: Seen) => ({ paidAt, netAmount });

const wholeMonthsOf = ({ periodStart, periodEnd }: Period) => ({
  periodStart: `${periodStart.slice(0, 7)}-01`,
  periodEnd: addDays(addMonths(`${periodEnd.slice(0, 7)}-01`, 1), -1),
});

async function loadTotals(period: Period) {
  const { periodStart, periodEnd } = period;
  const [summary, payments] = await Promise.all([
    api.commissions.listSummary(period),
    api.commissions.listPayments(wholeMonthsOf(period)),
  ]);
  const isOwn = (payment: Period) => payment.periodStart === periodStart && payment.periodEnd === periodEnd;
  const overlaps = (payment: Period) => payment.periodStart <= periodEnd && payment.periodEnd >= periodStart;
  return {
    summary,
    payments: payments.filter(isOwn),
    /** Of other periods that overlap this one. */
    otherPayments: payments.filter(payment => !isOwn(payment) && overlaps(payment)),
    /** Of the rest of its months. */
    paymentsBeside: payments.filter(payment => !overlaps(payment)),
  };
}

/** While a date is missing, the dates are reversed or a load has failed, `ledger` is still that of the last period. */
export function useLedger({ start, end }: DateRange) {
  const t = useVerticalT();
  const confirm = useConfirm();
  const { language } = useLanguage();
  const money = useReportMoney();
  const {
    data: ledger,
    setData,
    ...load
  } = useOperation(
    () => (start && end >= start ? loadShown({ periodStart: start, periodEnd: end }) : undefined),
    [start, end],
    { keepPrevious: true },
  );

  /** Changes the loaded entries, and reloads only the totals. */
  async function revise(
    { periodStart, periodEnd }: Period,
    change: (entries: CommissionEntry[]) => CommissionEntry[],
  ) {
    setData(shown => ({ ...shown, entries: change(shown.entries) }));
    // The change is already saved: if the totals fail, `reload` shows an error of their own.
    const totals = await loadTotals({ periodStart, periodEnd }).catch(load.reload);
    setData(shown =>
      totals && shown.period.periodStart === periodStart && shown.period.periodEnd === periodEnd
        ? { ...shown, ...totals }
        : shown,
    );
  }

  const replace = (stored: Period & Partial<CommissionEntry>) =>
    revise(stored, entries =>
      entries.map(entry => (entry.id === stored.id ? { ...entry, ...stored } : entry)),
    );

  const updating = useRef<{ id: string; done: Promise<Seen | false> }>(undefined);

  /** Waits for the adjustment field, which saves on blur when one of the entry's buttons is clicked. */
  const latestOf = (entry: Seen) =>
    updating.current?.id === entry.id ? updating.current.done.catch(() => false as const) : entry;

  /** Sends what the screen showed: the host refuses it if a colleague has paid or changed the entry meanwhile. */
  async function update(
    entry: Seen,
    patch: { adjustment?: number; paid?: boolean },
    isSure = async (_: Seen) => true,
  ) {
    const { id } = entry;
    const former = latestOf(entry);
    const send = async () => {
      const latest = await former;
      if (!latest || !(await isSure(latest))) return false;
      return api.commissions.updateEntry({ id, patch, seen: stateOf(latest) });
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

  /**
   * The stored entries for a file, since a colleague may have paid teachers meanwhile. Waits for the adjustment field too,
   * and returns undefined if it couldn't be saved.
   */
  async function loadSaved() {
    const isSaved = (await updating.current?.done.catch(() => false)) !== false;
    return ledger && isSaved ? loadLedger(ledger.period) : undefined;
  }

  async function readPaid({ id, periodStart, periodEnd }: CommissionEntry) {
    const payments = await api.commissions.listPayments({ periodStart, periodEnd });
    const { handedOver, paidAt = null } = payments.find(payment => payment.id === id) ?? {};
    return handedOver && { amount: money(handedOver), date: formatDate(paidAt, language) };
  }

  const deleting = useRef<ReturnType<typeof stateOf>>(undefined);

  /** Names the payment and the adjustment, which are deleted too: settling again brings back neither. */
  async function askDeletion(entry: CommissionEntry) {
    const { teacherName } = entry;
    const latest = (await latestOf(entry)) || entry;
    deleting.current = stateOf(latest);
    const paid = await readPaid(entry);
    const loss = paid
      ? t('reports.commissions.confirm_delete_paid', { name: isolated(teacherName), ...paid })
      : t('reports.commissions.confirm_delete_body', { name: teacherName });
    return {
      title: t('reports.commissions.confirm_delete_title'),
      body: `${loss} ${nameAdjustment(latest)}`.trim(),
      careful: Boolean(paid),
    };
  }

  /** Says "taken off" or "added", since an Arabic sentence shows a minus between the number and the currency. */
  function nameAdjustment({ adjustment }: Seen) {
    if (!Math.round(adjustment)) return ''; // less than half a pound would be shown as 0
    const amount = money(Math.abs(adjustment));
    return adjustment < 0
      ? t('reports.commissions.confirm_delete_deduction', { amount })
      : t('reports.commissions.confirm_delete_bonus', { amount });
  }

  /** Asks if the period isn't over yet, or if an overlapping entry for the same groups is already paid. */
  async function confirmPaid(
    { id, periodStart, periodEnd, teacherName }: CommissionEntry,
    { netAmount }: Seen,
  ) {
    // A colleague may have paid a part since the page was loaded. If that can't be asked, what was loaded has to do.
    const latest = await loadTotals({ periodStart, periodEnd }).catch(() => ledger);
    const { payments = [], otherPayments = [] } = latest ?? {};
    const own = payments.find(payment => payment.id === id);
    const facts = otherPayments
      .filter(other => other.groupIds?.some(group => own?.groupIds?.includes(group)))
      .filter(({ handedOver }) => handedOver)
      .map(({ teacherName, handedOver, ...other }) =>
        t('reports.commissions.paid_beside', {
          name: isolated(teacherName),
          amount: money(handedOver ?? 0),
          from: isolated(formatDay(other.periodStart)),
          to: isolated(formatDay(other.periodEnd)),
        }),
      );
    if (periodEnd > today())
      facts.unshift(t('reports.commissions.still_running', { date: isolated(formatDay(periodEnd)) }));
    if (facts.length === 0) return true;
    const amount = money(openOf({ netAmount, handedOver: own?.handedOver ?? null }));
    return confirm({
      title: t('reports.commissions.confirm_paid_title', { amount, name: isolated(teacherName) }),
      body: facts.join(' '),
      confirmText: t('reports.commissions.mark_paid'),
      careful: true,
    });
  }

  /** An entry that is marked as unpaid by mistake would be paid twice. */
  async function confirmUnpaid(entry: CommissionEntry) {
    const paid = await readPaid(entry);
    if (!paid) return true;
    return confirm({
      title: t('reports.commissions.confirm_unpaid_title', { ...paid, name: isolated(entry.teacherName) }),
      body: t('reports.commissions.confirm_unpaid_body', { name: isolated(entry.teacherName) }),
      confirmText: t('reports.commissions.mark_unpaid'),
      cancelText: t('reports.commissions.stays_paid'),
      careful: true,
    });
  }

  const actions = {
    adjust: useAction((entry: CommissionEntry, adjustment: number) => update(entry, { adjustment })),
    /** Pays the whole amount, or the rest after an earlier payment. */
    pay: useAction(
      (entry: CommissionEntry) => update(entry, { paid: true }, latest => confirmPaid(entry, latest)),
      { done: 'reports.commissions.toast_paid' },
    ),
    takeBack: useAction(
      (entry: CommissionEntry) => update(entry, { paid: false }, () => confirmUnpaid(entry)),
      { done: 'reports.commissions.toast_unpaid' },
    ),
    remove: useDelete({
      question: askDeletion,
      remove: ({ id }) => api.commissions.deleteEntry({ id, seen: deleting.current }),
      failed: 'commissions.toast.delete_failed',
      after: (_, deleted) => revise(deleted, entries => entries.filter(({ id }) => id !== deleted.id)),
    }),
  };
  return { ...load, ledger, loadSaved, actions };
}
