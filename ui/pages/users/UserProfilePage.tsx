import { ArrowLeft } from 'lucide-react';
import type { ReactNode } from 'react';
import { useNavigate, useParams } from 'react-router-dom';
import type { UserRecord } from '../../../host/handlers/users.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { formatSystemDateTime } from '../../shell/display/instants.ts';
import { Button, Card, Details, EmptyState, Ltr, PageHeader } from '../../shell/kit/index.ts';
import { PAGES } from '../../shell/layout/navigation.ts';
import { Pending } from '../../shell/layout/Pending.tsx';
import { ActiveBadge, RoleBadge } from './badges.tsx';

export default function UserProfilePage() {
  const { t } = useLanguage();
  const navigate = useNavigate();
  const { id = '' } = useParams();
  const user = useOperation(() => api.users.get(id), [id], { failed: 'users.profile.load_failed' });

  if (user.data === undefined) return <Pending operation={user} label={t('users.profile.loading')} />;
  return (
    <>
      <PageHeader
        icon={PAGES.users.icon}
        tone={PAGES.users.accent}
        title={<bdi>{user.data?.name || user.data?.email}</bdi>}
        actions={
          <Button icon={ArrowLeft} onClick={() => navigate('/users')}>
            {t('users.profile.back')}
          </Button>
        }
      />
      {user.data ? (
        <UserCard user={user.data} />
      ) : (
        <EmptyState icon={PAGES.users.icon} title={t('users.profile.not_found')} />
      )}
    </>
  );
}

function UserCard({ user }: { user: UserRecord }) {
  const { t } = useLanguage();
  const facts: [string, ReactNode][] = [
    [t('users.profile.email'), <Ltr key="email">{user.email}</Ltr>],
    [t('users.profile.name'), user.name],
    [t('users.profile.role'), <RoleBadge key="role" role={user.role} />],
    [t('users.profile.status'), <ActiveBadge key="status" active={user.isActive} />],
    [t('users.profile.created'), formatSystemDateTime(user.createdAt)],
  ];
  return (
    <Card className="max-w-2xl" title={t('users.profile.title')}>
      <Details facts={facts.filter(([, value]) => value)} />
    </Card>
  );
}
