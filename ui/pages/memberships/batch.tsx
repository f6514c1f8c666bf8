/*
 * Holds the form, the notes input and the warning of a bulk tier assignment. `useBatchForm` sends
 * one request for all students and turns the returned counts into a toast, and `BatchNotes` binds
 * to the form it returns. `EndedTiers` doesn't touch that form: it looks up what the chosen
 * students hold now and compares it with the chosen tier.
 */
import { toast } from 'sonner';
import { textOrNull } from '../../../common/input.ts';
import { NOTES_LENGTH } from '../../../common/memberships.ts';
import type { MembershipTier } from '../../../db/schema/index.ts';
import { type Translate, useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { type FormState, useForm } from '../../shell/data/form.ts';
import { refuse, useOperation } from '../../shell/data/operations.ts';
import { isolated } from '../../shell/display/format.ts';
import { Banner, Field, Input } from '../../shell/kit/index.ts';
import { dotted, expiryFor } from './terms.tsx';
import { tierName } from './tier-look.tsx';

/* Shared by the two dialogs that assign a tier to many students. */

interface Batch {
  /**
   * Undefined until a tier is chosen; saving is then refused.
   */
  tier: MembershipTier | undefined;
  studentIds: string[];
  onAssigned?: () => void;
  onClose: () => void;
}

/**
 * Only the notes are form state. The tier and the students come from the caller's props.
 */
export function useBatchForm({ tier, studentIds, onAssigned, onClose }: Batch) {
  const { t } = useLanguage();
  return useForm({
    initial: { notes: '' },
    // `refuse` must not return, because `tier.id` is read right after it. All students of the
    // batch get the same notes and the same expiry.
    async save({ notes }) {
      if (!tier) refuse('memberships.assign.pick_tier');
      const counts = await api.memberships.bulkAssign({
        tierId: tier.id,
        studentIds,
        notes: textOrNull(notes),
        expiresAt: expiryFor(tier),
      });
      // Reached only once the request has succeeded, so a failed batch shows no counts.
      toast.success(describeBatch(counts, t));
    },
    failed: 'memberships.errors.save_failed',
    close: onClose,
    after: onAssigned,
  });
}

/**
 * Derived from the API call, so a renamed count fails to compile in `describeBatch`.
 */
type Counts = Awaited<ReturnType<typeof api.memberships.bulkAssign>>;

/**
 * Zero counts are left out: 2 assigned and 1 switched give two parts. If all four are 0, nothing
 * is left to join and the general text is used.
 */
const describeBatch = ({ assigned, switched, alreadyOnTier, skippedCrossTenant }: Counts, t: Translate) =>
  dotted(
    assigned > 0 && t('memberships.tier_detail.bulk_assigned', { n: assigned }),
    switched > 0 && t('memberships.tier_detail.bulk_switched', { n: switched }),
    alreadyOnTier > 0 && t('memberships.tier_detail.bulk_already', { n: alreadyOnTier }),
    skippedCrossTenant > 0 && t('memberships.tier_detail.bulk_skipped', { n: skippedCrossTenant }),
  ) || t('memberships.toast.updated');

/** Warns that the new tier ends the students' current ones, even if those were paid for. */
export function EndedTiers({ tier, studentIds }: Pick<Batch, 'tier' | 'studentIds'>) {
  const { t, language } = useLanguage();
  // A string compares by value, so a new array with the same ids doesn't repeat the lookup. It is
  // empty when there are no students, and then no request is made.
  const ids = studentIds.join();
  const { data: held = [] } = useOperation(
    () => (ids ? api.memberships.listHeldTiers(ids.split(',')) : undefined),
    [ids],
    { silent: true, keepPrevious: true },
  );
  // `keepPrevious` can leave rows of an earlier selection in `held`, so they are matched against
  // the current students. Those already on the chosen tier lose nothing and are dropped too.
  const chosen = new Set(studentIds);
  const ending = held.filter(row => chosen.has(row.studentId) && row.tier.id !== tier?.id);
  if (!tier || ending.length === 0) return null;
  // Two students on Old and one on Gold give "Old (2)" and "Gold (1)". Tiers that share a name are
  // counted together.
  const tiers = Map.groupBy(ending, row => tierName(row.tier, language))
    .entries()
    .map(([name, { length }]) => `${isolated(name)} (${length})`);
  // Null means that no payment was recorded, so a recorded amount of 0 still counts as paid.
  const paid = ending.filter(({ paidAmountEgp }) => paidAmountEgp !== null).length;
  return (
    <Banner tone="warning">
      {t('memberships.bulk.ends_others', { tiers: [...tiers].join(t('common.list_separator')) })}{' '}
      {paid > 0 && t('memberships.bulk.ends_paid', { n: paid })}
    </Banner>
  );
}

interface BatchNotesProps {
  form: FormState<{ notes: string }>;
  tier: MembershipTier | undefined;
  hint?: string;
}

/**
 * The banner shows for paid tiers because the batch request carries no payment.
 */
export function BatchNotes({ form, tier, hint }: BatchNotesProps) {
  const { t } = useLanguage();
  return (
    <>
      <Field label={t('memberships.assign.notes_label')} hint={hint}>
        <Input
          {...form.bind('notes')}
          maxLength={NOTES_LENGTH}
          placeholder={t('memberships.tier_detail.bulk_notes_placeholder')}
        />
      </Field>
      {tier?.entryMode === 'paid' && (
        <Banner tone="warning">{t('memberships.tier_detail.paid_bulk_hint')}</Banner>
      )}
    </>
  );
}
