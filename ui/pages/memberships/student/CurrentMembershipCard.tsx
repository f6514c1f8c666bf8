import { ArrowLeftRight, Ban, Printer } from 'lucide-react';
import { isOverdue } from '../../../../common/memberships.ts';
import type { MembershipTier, StudentMembership } from '../../../../db/schema/index.ts';
import { useLanguage } from '../../../shell/contexts/language.tsx';
import { isolated } from '../../../shell/display/format.ts';
import { Button, StatusBadge } from '../../../shell/kit/index.ts';
import { Benefits, dotted, MembershipSpan } from '../terms.tsx';
import { TierBadge, TierRank, tierName } from '../tier-look.tsx';
import { paymentMethodName } from './payment-method.ts';

export type MembershipDialog = 'assign' | 'cancel' | 'receipt';

interface CurrentMembershipCardProps {
  membership: StudentMembership;
  tier: MembershipTier;
  onOpen: (dialog: MembershipDialog) => void;
}

export function CurrentMembershipCard({ membership, tier, onOpen }: CurrentMembershipCardProps) {
  const { t, language } = useLanguage();
  const isActive = !isOverdue(membership);
  const { paidAmountEgp: paid, paymentReference: reference, notes } = membership;
  return (
    <section className="card grid gap-4 p-4">
      <div className="flex gap-4">
        <TierBadge tier={tier} />
        <div className="grid min-w-0 gap-1">
          <div className="flex flex-wrap items-center gap-2">
            <h2 className="text-lg font-semibold">{tierName(tier, language)}</h2>
            <TierRank rank={tier.rank} />
            {isActive && <StatusBadge variant="success">{t('memberships.row.active')}</StatusBadge>}
          </div>
          <MembershipSpan membership={membership} />
          {isActive && <Benefits tier={tier} />}
        </div>
      </div>
      {paid !== null && (
        <p className="well">
          {dotted(
            t('memberships.row.paid_amount', { n: paid }),
            paymentMethodName(membership.paymentMethod, t),
            reference && isolated(reference),
          )}
        </p>
      )}
      {notes && (
        <p className="well wrap-anywhere">
          <bdi>{notes}</bdi>
        </p>
      )}
      <div className="flex flex-wrap gap-2">
        <Button icon={ArrowLeftRight} onClick={() => onOpen('assign')}>
          {t('memberships.row.change_tier')}
        </Button>
        {paid !== null && (
          <Button icon={Printer} onClick={() => onOpen('receipt')}>
            {t('memberships.row.print_receipt')}
          </Button>
        )}
        <Button variant="danger-quiet" icon={Ban} className="ms-auto" onClick={() => onOpen('cancel')}>
          {t('memberships.row.cancel_membership')}
        </Button>
      </div>
    </section>
  );
}
