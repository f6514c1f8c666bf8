/*
 * Shows the dialog that creates a membership tier or edits an existing one. `TierForm` owns the
 * form state and passes it to `EntryFields` and `BenefitFields`, which bind their inputs to it and
 * show some of them only for the chosen entry mode or switch. Saving sends the whole record for a
 * new tier, but just the changes and the id for an existing one.
 */
import type { MembershipTier } from '../../../db/schema/index.ts';
import type { TierSettings } from '../../../host/lib/memberships/input.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { type FormState, useForm } from '../../shell/data/form.ts';
import { Field, FieldRow, FormDialog, Input, NumberInput, Select, SwitchRow } from '../../shell/kit/index.ts';

/**
 * The first color is the default of a new tier. A tier whose color is not in this list opens with
 * no swatch checked.
 */
const TIER_COLORS = ['#cd7f32', '#c0c0c0', '#ffd700', '#7c3aed', '#0ea5e9', '#10b981'] as const;
/**
 * Each mode is also part of translation keys, so `paid` needs both `memberships.entry.paid` and
 * `memberships.entry.paid_hint`.
 */
const ENTRY_MODES = ['manual', 'auto', 'paid'] as const;
/**
 * Shared by both discount inputs so that they keep the same range and the same value when empty.
 */
const PERCENT = { unit: 'percent', held: true, min: 0, max: 100, empty: 0 } as const;

/** Number fields can be empty. */
type Values = { [K in keyof TierSettings]: number extends TierSettings[K] ? number | null : TierSettings[K] };

/**
 * `TierForm` replaces `rank` with `nextRank`, so the 1 here never reaches a new tier's form.
 * Nullable fields start at null, which stands for "not set" and differs from a limit or price of
 * 0.
 */
const EMPTY_TIER_FORM: Values = {
  name: '',
  nameAr: null,
  description: null,
  descriptionAr: null,
  rank: 1,
  color: TIER_COLORS[0],
  icon: null,
  entryMode: 'manual',
  priceEgp: null,
  durationDays: 365,
  autoMinSpendEgp: null,
  autoMinAttendance: null,
  discountGroupsPercent: 0,
  discountProductsPercent: 0,
  priorityBooking: false,
  priorityBookingExtraSeats: 0,
  freeLessonsPerMonth: 0,
};

interface TierFormProps {
  /** Missing for a new tier. */
  tier?: MembershipTier;
  /**
   * Used only when `tier` is missing; an existing tier keeps its own rank.
   */
  nextRank: number;
  onSaved: () => void;
  onClose: () => void;
}

export function TierForm({ tier, nextRank, onSaved, onClose }: TierFormProps) {
  const { t } = useLanguage();
  // An existing tier is taken whole, so the initial object also carries columns that `Values`
  // doesn't name, such as `id` and `archived`.
  const initial: Values = tier ?? { ...EMPTY_TIER_FORM, rank: nextRank };
  // `stored` exists only for an existing tier. It reads the tier again through the API and falls
  // back to the one passed in when the answer is null or undefined.
  const form = useForm({
    initial,
    stored: tier && (async () => (await api.memberships.getTier(tier.id)) ?? tier),
    // The name is trimmed first, so one made of spaces is refused like an empty one. A valid name
    // yields false, which means no error.
    rules: ({ name }) => ({ name: !name.trim() && 'memberships.form.name_required' }),
    // A cleared rank is null in the form but must be a number in the record, so it becomes 1. The
    // other nullable numbers go through as they are.
    record: values => ({ ...values, rank: values.rank ?? 1 }),
    together: [['entryMode', 'priceEgp', 'durationDays', 'autoMinSpendEgp', 'autoMinAttendance']],
    // `id` comes after the spread, so nothing in `changes` can redirect the update to another
    // tier.
    save: (record, changes) =>
      tier ? api.memberships.updateTier({ ...changes, id: tier.id }) : api.memberships.createTier(record),
    done: tier ? 'memberships.toast.updated' : 'memberships.toast.created',
    failed: 'memberships.errors.save_failed',
    close: onClose,
    after: onSaved,
  });
  // These columns can be null, but React treats an input with a null `value` as uncontrolled. The
  // override must follow the spread, or the bound null would win over the empty string.
  const bindText = (name: 'nameAr' | 'description') => ({
    ...form.bind(name),
    value: form.values[name] ?? '',
  });

  return (
    <FormDialog
      form={form}
      size="lg"
      title={t(tier ? 'memberships.form.edit_title' : 'memberships.form.create_title')}
      description={t('memberships.form.description')}
      allowEscapeClose
    >
      <p className="hint">{t('memberships.no_monthly_fees')}</p>
      <FieldRow>
        <Field label={t('memberships.form.name')} required>
          <Input {...form.bind('name')} placeholder={t('memberships.form.name_placeholder')} autoFocus />
        </Field>
        <Field label={t('memberships.form.name_ar')}>
          <Input {...bindText('nameAr')} dir="rtl" placeholder={t('memberships.form.name_ar_placeholder')} />
        </Field>
      </FieldRow>
      <Field label={t('memberships.form.description_label')}>
        <Input {...bindText('description')} placeholder={t('memberships.form.description_placeholder')} />
      </Field>
      <FieldRow>
        <Field label={t('memberships.form.rank')} hint={t('memberships.form.rank_hint')}>
          <NumberInput {...form.bind('rank')} held empty={1} />
        </Field>
        <Swatches {...form.bind('color')} />
      </FieldRow>
      <EntryFields form={form} />
      <BenefitFields form={form} />
    </FormDialog>
  );
}

/**
 * The shared `name` makes the browser treat the radios as one group, with one choice and arrow
 * keys to move through it. The color code is also each radio's accessible label, since the swatch
 * has no text.
 */
function Swatches({ value, onChange }: { value: string | null; onChange: (color: string) => void }) {
  const label = useLanguage().t('memberships.form.color');
  return (
    <div className="field" role="radiogroup" aria-label={label}>
      <span className="label">{label}</span>
      <div className="flex h-9 items-center gap-3 px-1">
        {TIER_COLORS.map(color => (
          <input
            key={color}
            type="radio"
            name="color"
            aria-label={color}
            checked={color === value}
            onChange={() => onChange(color)}
            className="size-6 cursor-pointer appearance-none rounded-full ring-ink ring-offset-2 ring-offset-overlay checked:scale-110 checked:ring-2"
            style={{ background: color }}
          />
        ))}
      </div>
    </div>
  );
}

/**
 * Shows the price and duration for `paid`, the two thresholds for `auto` and neither for `manual`.
 * A change of mode only hides inputs here: this component doesn't clear what was typed in them, so
 * a price typed under `paid` is not reset by it when the mode becomes `auto`.
 */
function EntryFields({ form }: { form: FormState<Values> }) {
  const { t } = useLanguage();
  const { entryMode } = form.values;
  const modes = ENTRY_MODES.map(value => ({ value, label: t(`memberships.entry.${value}`) }));
  return (
    <>
      <Field label={t('memberships.form.entry_mode')} hint={t(`memberships.entry.${entryMode}_hint`)}>
        <Select {...form.bind('entryMode')} options={modes} />
      </Field>
      {entryMode === 'paid' && (
        <FieldRow>
          <Field label={t('memberships.form.price_egp')}>
            <NumberInput {...form.bind('priceEgp')} held min={0} unit="egp" />
          </Field>
          <Field label={t('memberships.form.duration_days')}>
            <NumberInput {...form.bind('durationDays')} held min={0} />
          </Field>
        </FieldRow>
      )}
      {entryMode === 'auto' && (
        <FieldRow>
          <Field
            label={t('memberships.form.auto_min_spend')}
            hint={t('memberships.form.auto_threshold_hint')}
          >
            <NumberInput {...form.bind('autoMinSpendEgp')} held min={0} unit="egp" />
          </Field>
          <Field label={t('memberships.form.auto_min_attendance')}>
            <NumberInput {...form.bind('autoMinAttendance')} held min={0} />
          </Field>
        </FieldRow>
      )}
    </>
  );
}

/**
 * The extra seats appear only while priority booking is on, but the free lessons sit outside that
 * condition and always show. The group discount and the free lessons carry the `not_applied` hint;
 * the product discount doesn't, and it does lower the price of a sale.
 */
function BenefitFields({ form }: { form: FormState<Values> }) {
  const { t } = useLanguage();
  return (
    <section className="form border-t border-line pt-4">
      <h3 className="font-semibold">{t('memberships.form.benefits')}</h3>
      <FieldRow>
        <Field label={t('memberships.form.discount_groups')} hint={t('memberships.form.not_applied')}>
          <NumberInput {...form.bind('discountGroupsPercent')} {...PERCENT} />
        </Field>
        <Field label={t('memberships.form.discount_products')}>
          <NumberInput {...form.bind('discountProductsPercent')} {...PERCENT} />
        </Field>
      </FieldRow>
      <SwitchRow
        {...form.bindChecked('priorityBooking')}
        label={t('memberships.form.priority_booking')}
        hint={t('memberships.form.priority_booking_hint')}
      />
      <FieldRow>
        {form.values.priorityBooking && (
          <Field label={t('memberships.form.priority_extra_seats')}>
            <NumberInput {...form.bind('priorityBookingExtraSeats')} held min={0} empty={0} />
          </Field>
        )}
        <Field label={t('memberships.form.free_lessons')} hint={t('memberships.form.not_applied')}>
          <NumberInput {...form.bind('freeLessonsPerMonth')} held min={0} empty={0} />
        </Field>
      </FieldRow>
    </section>
  );
}
