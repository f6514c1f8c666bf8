/*
 * Shows the dialog that gives one student a tier or changes the one held, with an optional
 * payment. The chosen tier and the payment checkbox decide through `isForSale` and `isSale` which
 * fields show, whether an amount is required and whether the request carries a payment, so the
 * screen and the request agree. `PaymentFields` edits the same form, and `paymentOf` turns its
 * values into the request's shape.
 */
import { startOfDayUtc, today, todayUtc } from '../../../../common/day.ts';
import {
  isOverdue,
  NOTES_LENGTH,
  PAYMENT_METHODS,
  REFERENCE_LENGTH,
} from '../../../../common/memberships.ts';
import type { MembershipTier, StudentMembership } from '../../../../db/schema/index.ts';
import { useLanguage } from '../../../shell/contexts/language.tsx';
import { api } from '../../../shell/data/api.ts';
import { type FormState, useForm } from '../../../shell/data/form.ts';
import {
  Banner,
  Checkbox,
  DateInput,
  Field,
  FieldRow,
  FormDialog,
  Input,
  NumberInput,
  Select,
} from '../../../shell/kit/index.ts';
import { TierField } from '../TierField.tsx';
import { expiryFor } from '../terms.tsx';

interface AssignTierDialogProps {
  studentId: string;
  /**
   * The first one is preselected, so the order matters.
   */
  tiers: MembershipTier[];
  /**
   * Null without a membership. It can also be one that has expired.
   */
  held: StudentMembership | null;
  onSaved: () => void;
  onClose: () => void;
}

/**
 * Without a tier the id is empty, which the rules refuse and which disables the submit button. An
 * empty `expiresOn` leaves the date to the tier, so one of 90 days ends 90 days on.
 */
const valuesFor = (tier?: MembershipTier) => ({
  tierId: tier?.id ?? '',
  recordPayment: true,
  amount: tier?.priceEgp ?? null,
  method: 'cash',
  reference: '',
  paidOn: todayUtc(),
  expiresOn: '',
  notes: '',
});
type Values = ReturnType<typeof valuesFor>;

export function AssignTierDialog({ studentId, tiers, held, onSaved, onClose }: AssignTierDialogProps) {
  const { t } = useLanguage();
  // An expired one doesn't count, so that its tier can be sold again.
  const heldId = held && !isOverdue(held) ? held.tierId : undefined;
  const tierOf = (tierId: string) => tiers.find(({ id }) => id === tierId);
  // The held tier is never for sale, even if it is a paid one.
  const isForSale = ({ tierId }: Values) => tierId !== heldId && tierOf(tierId)?.entryMode === 'paid';
  const isSale = (values: Values) => isForSale(values) && values.recordPayment;

  const form = useForm({
    initial: valuesFor(tiers[0]),
    // `!values.amount` refuses 0 as well as null, but only for a sale. Dates are compared as text,
    // which works because year, month and day stand in that order: `2025-12-26` is below
    // `2026-12-20`. Today itself is allowed.
    rules: values => ({
      tierId: !values.tierId && 'memberships.assign.pick_tier',
      amount: isSale(values) && !values.amount && 'memberships.assign.amount_required',
      expiresOn: values.expiresOn && values.expiresOn < today() && 'memberships.assign.expires_before_today',
    }),
    // Without a sale `payment` is null, whatever the hidden payment fields still hold.
    save: values =>
      api.memberships.assignTier({
        studentId,
        tierId: values.tierId,
        notes: values.notes.trim(),
        expiresAt: expiryFor(tierOf(values.tierId), values.expiresOn),
        payment: isSale(values) ? paymentOf(values) : null,
      }),
    // The server's `action` completes the translation key, so each possible action needs its own
    // text.
    done: ({ action }) => ({
      key: `memberships.assign.${action}`,
      tone: action === 'noop' ? 'info' : 'success',
    }),
    failed: 'memberships.errors.save_failed',
    close: onClose,
    after: onSaved,
  });
  const { values } = form;
  // Without the first check, "no tier held" would have to be told apart from "none chosen" by
  // their values alone.
  const isHeld = heldId !== undefined && values.tierId === heldId;
  // The loose `!= null` also covers a missing `held`. An expired membership gives no warning,
  // since `heldId` is undefined then.
  const endsPaid = heldId !== undefined && held?.paidAmountEgp != null;
  const heldHint = tierOf(values.tierId)?.entryMode === 'paid' ? 'held_hint' : 'noop';

  // Picking a tier copies its price into the amount, and a tier without a price keeps the amount
  // that is there. After a 600 tier, a free one leaves 600 in the form, but `isSale` keeps it out
  // of the request. The submit label puts a sale before a change, so selling a new tier to a
  // member reads as a sale.
  return (
    <FormDialog
      form={form}
      title={t(held ? 'memberships.assign.dialog_change_title' : 'memberships.assign.dialog_title')}
      description={t('memberships.assign.dialog_description')}
      submitLabel={t(`memberships.assign.cta_${isSale(values) ? 'sell' : held ? 'change' : 'assign'}`)}
      submitDisabled={!values.tierId || isHeld}
      total={
        isSale(values)
          ? { label: t('memberships.assign.amount_egp'), amount: values.amount ?? '—' }
          : undefined
      }
    >
      <p className="hint">{t('memberships.no_monthly_fees')}</p>
      <TierField
        tiers={tiers}
        heldId={heldId}
        value={values.tierId}
        onChange={tierId => form.set({ tierId, amount: tierOf(tierId)?.priceEgp ?? values.amount })}
      />
      {isHeld ? (
        <Banner tone="info">{t(`memberships.assign.${heldHint}`)}</Banner>
      ) : (
        <>
          {endsPaid && <Banner tone="warning">{t('memberships.assign.ends_paid')}</Banner>}
          {isForSale(values) && <PaymentFields form={form} />}
          <Field label={t('memberships.assign.expires_label')} hint={t('memberships.assign.expires_hint')}>
            <DateInput {...form.bind('expiresOn')} isToCome />
          </Field>
          <Field label={t('memberships.assign.notes_label')}>
            <Input
              {...form.bind('notes')}
              maxLength={NOTES_LENGTH}
              placeholder={t('memberships.assign.notes_placeholder')}
            />
          </Field>
        </>
      )}
    </FormDialog>
  );
}

/**
 * Called only for a sale, when the rules have already required an amount. The day paid becomes the
 * instant at which that day starts.
 */
const paymentOf = ({ amount, method, reference, paidOn }: Values) => ({
  amountEgp: amount,
  method,
  reference: reference.trim(),
  paidAt: startOfDayUtc(paidOn),
});

/**
 * The checkbox stays outside the condition so that it can be ticked again. Unticking hides the
 * fields, and `isSale` then drops the payment and the need for an amount.
 */
function PaymentFields({ form }: { form: FormState<Values> }) {
  const { t } = useLanguage();
  const methods = PAYMENT_METHODS.map(value => ({ value, label: t(`memberships.method.${value}`) }));
  return (
    <section className="well form">
      <header className="flex flex-wrap justify-between gap-2">
        <h3 className="font-semibold">{t('memberships.assign.record_payment_label')}</h3>
        <Checkbox
          {...form.bindChecked('recordPayment')}
          label={t('memberships.assign.record_payment_toggle')}
        />
      </header>
      {form.values.recordPayment && (
        <FieldRow>
          <Field label={t('memberships.assign.amount_egp')}>
            <NumberInput {...form.bind('amount')} min={0} unit="egp" />
          </Field>
          <Field label={t('memberships.assign.method')}>
            <Select {...form.bind('method')} options={methods} />
          </Field>
          <Field label={t('memberships.assign.reference')}>
            <Input
              {...form.bind('reference')}
              maxLength={REFERENCE_LENGTH}
              placeholder={t('memberships.assign.reference_placeholder')}
            />
          </Field>
          <Field label={t('memberships.assign.paid_at')}>
            <DateInput {...form.bind('paidOn')} />
          </Field>
        </FieldRow>
      )}
    </section>
  );
}
