import { Check, ChevronDown, ChevronUp, Trash2, TriangleAlert, Undo2 } from 'lucide-react';
import { type KeyboardEvent, type ReactNode, type Ref, useState } from 'react';
import { localDay } from '../../../common/day.ts';
import type { CommissionEntry, CommissionPayment } from '../../../host/handlers/commissions.ts';
import { type Translate, useLanguage } from '../../shell/contexts/language.tsx';
import { Button, Controls, IconButton, NumberInput, StatusBadge } from '../../shell/kit/index.ts';
import { CommissionDetails } from './CommissionDetails.tsx';
import { HandedOver } from './HandedOver.tsx';
import { useReportMoney } from './money.ts';
import type { EntryActions } from './useLedger.ts';

interface CommissionEntryCardProps {
  entry: CommissionEntry;
  /** Missing until it is loaded. */
  payment?: CommissionPayment;
  actions: EntryActions;
  isOpen: boolean;
  onToggle: () => void;
}

export function CommissionEntryCard({ entry, payment, actions, isOpen, onToggle }: CommissionEntryCardProps) {
  const { t } = useLanguage();
  const money = useReportMoney();
  const [controls] = useState(() => new Controls());
  /** Not without a deduction that was typed. */
  const pay = () => (controls.haveUnreadable ? controls.leadToFault() : actions.pay(entry));
  return (
    <article className="card">
      <div className="flex flex-wrap items-center gap-x-6 gap-y-3 px-4 py-3">
        <Earner {...entry} />
        <div className="flex gap-4">
          <Amount label={t('reports.commissions.computed')}>{money(entry.computedAmount)}</Amount>
          <Amount label={t('reports.commissions.adjustment')}>
            <AdjustmentField
              ref={controls.add}
              stored={entry.adjustment}
              onCommit={amount => actions.adjust(entry, amount)}
            />
          </Amount>
          <Amount label={t('reports.commissions.net')}>
            <b className="font-semibold">{money(entry.netAmount)}</b>
          </Amount>
        </div>
        <div className="ms-auto flex gap-2">
          <Button
            size="sm"
            className="min-w-32"
            variant={entry.paidAt ? 'outline' : 'primary'}
            icon={Check}
            disabled={Boolean(entry.paidAt)}
            busy={actions.pay.busyWith(entry)}
            onClick={pay}
          >
            {t(entry.paidAt ? 'reports.commissions.paid_total' : 'reports.commissions.mark_paid')}
          </Button>
          <IconButton
            size="sm"
            className={entry.paidAt ? undefined : 'invisible'}
            icon={Undo2}
            label={t('reports.commissions.mark_unpaid')}
            busy={actions.takeBack.busyWith(entry)}
            onClick={() => actions.takeBack(entry)}
          />
          <Button
            size="sm"
            variant="ghost"
            className="min-w-24"
            icon={isOpen ? ChevronUp : ChevronDown}
            aria-expanded={isOpen}
            onClick={onToggle}
          >
            {t(isOpen ? 'reports.commissions.collapse' : 'reports.commissions.expand')}
          </Button>
          <IconButton
            size="sm"
            className="hover:text-danger-ink"
            icon={Trash2}
            label={t('common.delete')}
            onClick={() => actions.remove(entry)}
          />
        </div>
        {payment && (
          <HandedOver payment={payment} adjustment={entry.adjustment}>
            <Button size="sm" icon={Check} busy={actions.pay.busyWith(entry)} onClick={pay}>
              {t('reports.commissions.pay_rest')}
            </Button>
          </HandedOver>
        )}
        {isOverdrawn(entry) && (
          <p className="basis-full text-sm text-warning-ink">
            {t('reports.commissions.not_carried_over', { adjustment: t('reports.commissions.adjustment') })}
          </p>
        )}
      </div>
      {isOpen && <CommissionDetails entry={entry} />}
    </article>
  );
}

/** Before the period's end, the teacher can still earn what he got in advance. Cents aren't shown. */
const isOverdrawn = ({ netAmount, settledAt, periodEnd }: CommissionEntry) =>
  Math.round(netAmount) < 0 && localDay(settledAt) > periodEnd;

function Earner({ teacherName, warnings, commissionType, commissionValue }: CommissionEntry) {
  const { t } = useLanguage();
  return (
    <div className="min-w-52 flex-1">
      <div className="flex items-center gap-2">
        <h2 className="lines text-base">
          <bdi>{teacherName}</bdi>
        </h2>
        {!!warnings?.length && (
          <span className="flex" title={t('reports.commissions.has_warnings')}>
            <StatusBadge variant="warning" icon={TriangleAlert}>
              {warnings.length}
            </StatusBadge>
          </span>
        )}
      </div>
      <p className="muted text-sm">{describeTerms(commissionType, commissionValue, t)}</p>
    </div>
  );
}

/** Such as "% of group revenue (25%)". */
function describeTerms(type: string, value: number, t: Translate) {
  // Marked as left-to-right: an Arabic page would show "%25".
  if (type === 'percent') return `${t('teachers.form.commission_type_percent')} \u2066(${value}%)\u2069`;
  if (type !== 'fixed_per_lesson') return type;
  return `${t('teachers.form.commission_type_fixed')} \u2066(${value} EGP)\u2069`;
}

const Amount = ({ label, children }: { label: string; children: ReactNode }) => (
  <div className="w-28">
    <p className="muted text-xs">{label}</p>
    <div className="num flex min-h-9 flex-wrap items-center [&>:not(.hint)]:whitespace-nowrap">
      {children}
    </div>
  </div>
);

/** To the amount below or above, as in a spreadsheet. */
function leaveUpOrDown(event: KeyboardEvent<HTMLInputElement>) {
  if (event.key !== 'ArrowDown' && event.key !== 'ArrowUp') return;
  event.preventDefault(); // it would put the caret beside the other amount
  const field = event.currentTarget;
  const card = field.closest('article');
  const other = event.key === 'ArrowDown' ? card?.nextElementSibling : card?.previousElementSibling;
  const amount = other?.querySelector('input');
  field.blur();
  amount?.focus(); // scrolls to it, as `select` alone doesn't
  amount?.select();
}

interface AdjustmentFieldProps {
  ref: Ref<HTMLInputElement>;
  stored: number;
  onCommit: (amount: number) => void;
}

/** Saves on blur, Enter, ↓ and ↑. If that fails, the typed amount stays. */
function AdjustmentField({ ref, stored, onCommit }: AdjustmentFieldProps) {
  const { t } = useLanguage();
  /** `leftAt` is what was stored when the user left the field. Until then, no answer to an earlier save undoes the draft. */
  const [draft, setDraft] = useState<{ amount: number | null; leftAt?: number }>();
  if (draft?.leftAt !== undefined && draft.leftAt !== stored) setDraft(undefined);
  const amount = draft ? draft.amount : stored;
  return (
    <NumberInput
      ref={ref}
      aria-label={t('reports.commissions.adjustment')}
      unit="egp"
      held
      empty={0}
      decimals={2}
      value={amount}
      onChange={typed => setDraft({ amount: typed })}
      onKeyDownCapture={leaveUpOrDown}
      onKeyUp={event => event.key === 'Enter' && event.currentTarget.blur()}
      onLeave={() => {
        setDraft({ amount, leftAt: stored });
        if ((amount ?? 0) !== stored) onCommit(amount ?? 0);
      }}
    />
  );
}
