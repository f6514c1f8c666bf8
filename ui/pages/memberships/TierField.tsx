/*
 * Renders a labelled, searchable tier picker whose value and change handler stay with the caller.
 * An undefined list shows the loading text, while an empty one disables the select and explains
 * itself through the hint, so the two states must stay distinct.
 */
import type { MembershipTier } from '../../../db/schema/index.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { Field, SearchSelect } from '../../shell/kit/index.ts';
import { dotted } from './terms.tsx';
import { tierColor, tierName } from './tier-look.tsx';

interface TierFieldProps {
  /** Undefined while loading. */
  tiers: MembershipTier[] | undefined;
  /** The student's current tier. */
  heldId?: string;
  value: string;
  onChange: (tierId: string) => void;
}

export function TierField({ tiers, heldId, ...choice }: TierFieldProps) {
  const { t, language } = useLanguage();
  // The held tier gets the held label in front of its rank, and the others show only the rank,
  // such as `#3`.
  const options = (tiers ?? []).map(tier => ({
    value: tier.id,
    label: tierName(tier, language),
    color: tierColor(tier),
    figures: dotted(tier.id === heldId && t('memberships.assign.held'), `#${tier.rank}`),
  }));
  return (
    <Field
      label={t('memberships.assign.tier_label')}
      hint={tiers?.length === 0 && t('memberships.assign.no_tiers_hint')}
    >
      <SearchSelect
        {...choice}
        options={options}
        disabled={tiers?.length === 0}
        pending={!tiers && t('common.loading')}
        placeholder={t('memberships.assign.tier_placeholder')}
      />
    </Field>
  );
}
