/*
 * Renders one tier as a card with its badge, rank, entry mode, terms and menu. The name of an
 * active tier is a button that opens the tier's page, and its `after:inset-0` overlay stretches
 * the click area over the whole `relative` card. An archived tier shows a faded plain name
 * instead, so only its menu responds. The menu's own `relative` wrapper follows the overlay in the
 * markup and so lies above it; without that, a click on the menu would open the tier.
 */
import type { ReactNode } from 'react';
import { useNavigate } from 'react-router-dom';
import type { MembershipTier } from '../../../db/schema/index.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { cx, Menu, StatusBadge } from '../../shell/kit/index.ts';
import { Benefits, priceSummary, thresholdSummary } from './terms.tsx';
import { TierBadge, TierRank, tierName } from './tier-look.tsx';

/** `children` are the items of its menu. */
export function TierRow({ tier, children }: { tier: MembershipTier; children: ReactNode }) {
  const { t, language } = useLanguage();
  const navigate = useNavigate();
  // `bdi` keeps an Arabic name from reordering the text around it on an English page, and the
  // reverse.
  const name = <bdi>{tierName(tier, language)}</bdi>;
  // The price comes first, and the thresholds are a fallback for when it is empty. If both are
  // empty, the line is left out.
  const condition = priceSummary(tier, t) || thresholdSummary(tier, t);
  return (
    <li className={cx('card relative flex items-start gap-4 p-4', !tier.archived && 'is-link')}>
      <div className="flex min-w-0 flex-1 gap-4">
        <div className={cx(tier.archived && 'opacity-40')}>
          <TierBadge tier={tier} />
        </div>
        <div className="grid min-w-0 gap-1">
          <div className="flex flex-wrap items-center gap-2">
            <h2 className={cx('text-lg font-semibold', tier.archived && 'text-ink-3')}>
              {tier.archived ? (
                name
              ) : (
                <button
                  type="button"
                  className="cursor-pointer after:absolute after:inset-0"
                  onClick={() => navigate(`/memberships/${tier.id}`)}
                >
                  {name}
                </button>
              )}
            </h2>
            <TierRank rank={tier.rank} />
            <StatusBadge>{t(`memberships.entry.${tier.entryMode}`)}</StatusBadge>
            {tier.archived && <StatusBadge variant="warning">{t('memberships.row.archived')}</StatusBadge>}
          </div>
          {tier.description && (
            <p className="muted">
              <bdi>{tier.description}</bdi>
            </p>
          )}
          {condition && <p className="text-sm font-medium">{condition}</p>}
          <Benefits tier={tier} />
        </div>
      </div>
      <div className="relative">
        <Menu>{children}</Menu>
      </div>
    </li>
  );
}
