import { ArrowLeft, Plus, UsersRound } from 'lucide-react';
import { useEffect, useState } from 'react';
import { Link, useNavigate, useParams } from 'react-router-dom';
import { toast } from 'sonner';
import { isOverdue } from '../../../common/memberships.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { orderBy, useList } from '../../shell/data/list.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { Button, Card, EmptyState, Ltr, PageHeader, Pagination } from '../../shell/kit/index.ts';
import { PAGES } from '../../shell/layout/navigation.ts';
import { Pending } from '../../shell/layout/Pending.tsx';
import { AddStudentsToTierDialog } from './AddStudentsToTierDialog.tsx';
import { dotted, MembershipSpan, priceSummary } from './terms.tsx';
import { TierBadge, TierRank, tierName } from './tier-look.tsx';

type Member = Awaited<ReturnType<typeof api.memberships.listMembers>>[number];
const byName = orderBy(({ studentName }: Member) => studentName);

export default function TierDetailPage() {
  const { t, language } = useLanguage();
  const { tierId = '' } = useParams();
  const navigate = useNavigate();
  const [adding, setAdding] = useState(false);
  const loaded = useOperation(
    () => Promise.all([api.memberships.getTier(tierId), api.memberships.listMembers(tierId)]),
    [tierId],
    { failed: 'memberships.errors.load_failed' },
  );
  const [tier, members] = loaded.data ?? [];
  const activeMembers = members?.filter(({ membership }) => !isOverdue(membership)) ?? [];
  const list = useList(members, { sort: byName, pageSize: 25 });

  useEffect(() => {
    if (tier !== null) return;
    toast.error(t('memberships.tier_detail.not_found'));
    navigate('/memberships', { replace: true });
  }, [tier, t, navigate]);

  if (!tier) return <Pending operation={loaded} label={t('memberships.loading')} />;
  return (
    <>
      <PageHeader
        icon={PAGES.memberships.icon}
        tone={PAGES.memberships.accent}
        title={tierName(tier, language)}
        subtitle={tier.description || t('memberships.tier_detail.subtitle')}
        actions={
          <>
            <Button onClick={() => navigate('/memberships')}>
              <ArrowLeft />
              {t('memberships.tier_detail.back')}
            </Button>
            <Button variant="primary" icon={Plus} onClick={() => setAdding(true)}>
              {t('memberships.tier_detail.add_students')}
            </Button>
          </>
        }
      />
      <section className="card flex items-center gap-4 p-4">
        <TierBadge tier={tier} />
        <div className="min-w-0 flex-1">
          <h2 className="text-lg font-semibold">{tierName(tier, language)}</h2>
          <p className="text-sm text-ink-2">
            <TierRank rank={tier.rank} /> ·{' '}
            {dotted(t(`memberships.entry.${tier.entryMode}`), priceSummary(tier, t))}
          </p>
        </div>
        <div className="text-end">
          <p className="hint">{t('memberships.tier_detail.member_count')}</p>
          <p className="num text-2xl font-semibold">{activeMembers.length}</p>
        </div>
      </section>
      {list.found.length === 0 ? (
        <Card>
          <EmptyState icon={UsersRound} title={t('memberships.tier_detail.empty')} />
        </Card>
      ) : (
        <ul className="card divide-y divide-line">
          {list.paged.map(member => (
            <TierMemberRow key={member.membership.id} {...member} />
          ))}
        </ul>
      )}
      <Pagination {...list.pager} />
      {adding && (
        <AddStudentsToTierDialog
          tier={tier}
          members={activeMembers}
          onAssigned={loaded.reload}
          onClose={() => setAdding(false)}
        />
      )}
    </>
  );
}

const TierMemberRow = ({ membership, studentId, studentName, studentPhone, studentGrade }: Member) => (
  <li className="flex flex-wrap items-center justify-between gap-x-4 px-4 py-2">
    <Link to={`/students/${studentId}?tab=membership`} className="group min-w-0">
      <bdi className="font-medium group-hover:underline">{studentName}</bdi>
      <p className="hint">
        <Ltr>{studentPhone}</Ltr>
        {studentPhone && studentGrade && ' · '}
        <bdi>{studentGrade}</bdi>
      </p>
    </Link>
    <MembershipSpan membership={membership} />
  </li>
);
