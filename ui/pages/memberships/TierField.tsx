import type { MembershipTier } from '../../../db/schema/index.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { Field, Select, StatusBadge } from '../../shell/kit/index.ts';
import { TierChip, TierRank } from './tier-look.tsx';

interface TierFieldProps {
  /** None while they load. */
  tiers: MembershipTier[] | undefined;
  /** The one that the student has now. */
  heldId?: string;
  value: string;
  onChange: (tierId: string) => void;
}

export function TierField({ tiers, heldId, ...choice }: TierFieldProps) {
  const { t } = useLanguage();
  const options = (tiers ?? []).map(tier => ({
    value: tier.id,
    label: (
      <span className="inline-flex items-center gap-2">
        <TierChip tier={tier} />
        <TierRank rank={tier.rank} />
        {tier.id === heldId && <StatusBadge variant="success">{t('memberships.assign.held')}</StatusBadge>}
      </span>
    ),
  }));
  return (
    <Field
      label={t('memberships.assign.tier_label')}
      hint={tiers?.length === 0 && t('memberships.assign.no_tiers_hint')}
    >
      <Select
        {...choice}
        options={options}
        disabled={options.length === 0}
        placeholder={t(tiers ? 'memberships.assign.tier_placeholder' : 'common.loading')}
      />
    </Field>
  );
}
