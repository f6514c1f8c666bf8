import { Crown } from 'lucide-react';
import type { ReactNode } from 'react';
import type { MembershipTier } from '../../../db/schema/index.ts';
import { type Language, useLanguage } from '../../shell/contexts/language.tsx';
import { inLanguage } from '../../shell/display/bilingual.ts';
import { Ltr } from '../../shell/kit/index.ts';
import { readableTextColor } from './color-contrast.ts';

type Tier = Pick<MembershipTier, 'name' | 'nameAr' | 'color'>;

export const tierName = (tier: Tier, language: Language) => inLanguage(language, tier.name, tier.nameAr);

export const tierColor = (tier: Tier) => tier.color || '#94a3b8';

export const TierBadge = ({ tier }: { tier: Tier }) => (
  <span
    className="icon-tile lg"
    style={{ background: tierColor(tier), color: readableTextColor(tierColor(tier)) }}
  >
    <Crown className="icon-lg" />
  </span>
);

/** `children` replace the tier's name. */
export function TierChip({ tier, children }: { tier: Tier; children?: ReactNode }) {
  const { language } = useLanguage();
  return (
    <span className="inline-flex items-center gap-1.5">
      <i className="dot" style={{ background: tierColor(tier) }} />
      {children ?? <bdi>{tierName(tier, language)}</bdi>}
    </span>
  );
}

export const TierRank = ({ rank }: { rank: number }) => (
  <span className="text-sm font-normal text-ink-3">
    <Ltr>#{rank}</Ltr>
  </span>
);
