import { Archive, ArchiveRestore, Crown, Pencil, Plus, UsersRound, Wallet } from 'lucide-react';
import { useState } from 'react';
import { now } from '../../../common/clock.ts';
import { DAY_MS } from '../../../common/day.ts';
import type { MembershipTier } from '../../../db/schema/index.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useDelete } from '../../shell/data/delete.ts';
import { useAction, useOperation } from '../../shell/data/operations.ts';
import { formatMoney } from '../../shell/display/format.ts';
import {
  Button,
  Card,
  EmptyState,
  FigureCard,
  FigureGrid,
  MenuItem,
  PageHeader,
  Switch,
} from '../../shell/kit/index.ts';
import { PAGES } from '../../shell/layout/navigation.ts';
import { Pending } from '../../shell/layout/Pending.tsx';
import { TierForm } from './TierForm.tsx';
import { TierRow } from './TierRow.tsx';

const REVENUE_SPAN_MS = 30 * DAY_MS;

async function loadOverview(includeArchived: boolean) {
  const from = new Date(+now() - REVENUE_SPAN_MS).toISOString();
  const [summary, tiers, revenue] = await Promise.all([
    api.memberships.summary({ asShown: true }),
    api.memberships.listTiers({ includeArchived }),
    api.memberships.revenueSummary({ from }).catch(() => null),
  ]);
  return { ...summary, tiers, revenue };
}

export default function MembershipsPage() {
  const { t } = useLanguage();
  const [showArchived, setShowArchived] = useState(false);
  const [edited, setEdited] = useState<MembershipTier | 'new'>();
  const overview = useOperation(() => loadOverview(showArchived), [showArchived], {
    failed: 'memberships.errors.load_failed',
    keepPrevious: true,
  });
  const tiers = overview.data?.tiers ?? [];

  const outcome = { failed: 'memberships.errors.save_failed', after: overview.reload } as const;
  const archive = useDelete({
    remove: ({ id }: MembershipTier) => api.memberships.archiveTier(id),
    question: ({ name }) => ({
      title: t('memberships.confirm.archive', { name }),
      confirmText: t('common.archive'),
    }),
    done: 'memberships.toast.archived',
    ...outcome,
  });
  const restore = useAction(({ id }: MembershipTier) => api.memberships.unarchiveTier(id), {
    done: 'memberships.toast.restored',
    ...outcome,
  });

  const menuOf = (tier: MembershipTier) =>
    tier.archived ? (
      <MenuItem icon={ArchiveRestore} onSelect={() => restore(tier)}>
        {t('common.restore')}
      </MenuItem>
    ) : (
      <>
        <MenuItem icon={Pencil} onSelect={() => setEdited(tier)}>
          {t('common.edit')}
        </MenuItem>
        <MenuItem icon={Archive} danger onSelect={() => archive(tier)}>
          {t('common.archive')}
        </MenuItem>
      </>
    );

  const newTier = (
    <Button variant="primary" icon={Plus} onClick={() => setEdited('new')}>
      {t('memberships.new_tier')}
    </Button>
  );
  return (
    <>
      <PageHeader
        icon={PAGES.memberships.icon}
        tone={PAGES.memberships.accent}
        title={t('memberships.title')}
        subtitle={t('memberships.description')}
        actions={newTier}
      />
      <Pending operation={overview} label={t('memberships.loading')} />
      {overview.data && (
        <>
          <Figures {...overview.data} />
          <div className="flex justify-end">
            <Switch
              checked={showArchived}
              onChange={setShowArchived}
              label={t('memberships.show_archived')}
            />
          </div>
          {tiers.length === 0 ? (
            <Card>
              <EmptyState icon={Crown} title={t('memberships.empty')} action={newTier} />
            </Card>
          ) : (
            <ul className="grid gap-3">
              {tiers.map(tier => (
                <TierRow key={tier.id} tier={tier}>
                  {menuOf(tier)}
                </TierRow>
              ))}
            </ul>
          )}
        </>
      )}

      {edited && (
        <TierForm
          tier={edited === 'new' ? undefined : edited}
          nextRank={Math.max(0, ...tiers.map(tier => tier.rank)) + 1}
          onSaved={overview.reload}
          onClose={() => setEdited(undefined)}
        />
      )}
    </>
  );
}

function Figures({ tierCount, activeMembers, revenue }: Awaited<ReturnType<typeof loadOverview>>) {
  const { t, language } = useLanguage();
  return (
    <FigureGrid>
      <FigureCard icon={Crown} tone="lavender" label={t('memberships.stats.tiers')} value={tierCount} />
      <FigureCard icon={UsersRound} label={t('memberships.stats.active_members')} value={activeMembers} />
      <FigureCard
        icon={Wallet}
        tone="primary"
        label={t('memberships.stats.revenue_30d')}
        value={formatMoney(revenue?.totalRevenue, language, t('memberships.stats.egp'))}
        hint={!!revenue?.salesCount && t('memberships.stats.revenue_count', { n: revenue.salesCount })}
      />
    </FigureGrid>
  );
}
