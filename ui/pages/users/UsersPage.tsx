import { Plus } from 'lucide-react';
import { useState } from 'react';
import type { UserRecord } from '../../../host/handlers/users.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useList } from '../../shell/data/list.ts';
import { useOperation } from '../../shell/data/operations.ts';
import {
  Button,
  Card,
  EmptyState,
  FilterPills,
  Filters,
  Ltr,
  PageHeader,
  Pagination,
  SearchField,
  Select,
  Table,
} from '../../shell/kit/index.ts';
import { PAGES } from '../../shell/layout/navigation.ts';
import { Pending } from '../../shell/layout/Pending.tsx';
import { AddUserDialog } from './AddUserDialog.tsx';
import { ActiveBadge, RoleBadge } from './badges.tsx';
import { EditUserDialog } from './EditUserDialog.tsx';
import { ASSIGNABLE_ROLES, roleOptions } from './roles.ts';
import { UserMenu } from './UserMenu.tsx';

const COLUMNS = {
  email: { kind: 'address', className: 'name' },
  name: 'person',
  role: { kind: 'text', width: 136 },
  status: 'status',
  actions: 'menu',
} as const;
const STATUSES = ['all', 'active', 'disabled'] as const;

export default function UsersPage() {
  const { t } = useLanguage();
  const [role, setRole] = useState('');
  const [status, setStatus] = useState<(typeof STATUSES)[number]>('all');
  const [adding, setAdding] = useState(false);
  const [edited, setEdited] = useState<UserRecord>();

  const users = useOperation(api.users.list, [], { failed: 'users.toast.load_failed' });
  const list = useList(users.data, {
    searchIn: user => [user.email, user.name],
    filter: user =>
      (!role || user.role === role) && (status === 'all' || user.isActive === (status === 'active')),
  });
  const replace = (changed: UserRecord) =>
    users.setData(all => all.map(user => (user.id === changed.id ? changed : user)));

  return (
    <>
      <PageHeader
        icon={PAGES.users.icon}
        tone={PAGES.users.accent}
        title={t('users.page_title')}
        subtitle={t('users.page_subtitle')}
        actions={
          <Button variant="primary" icon={Plus} onClick={() => setAdding(true)}>
            {t('users.add_btn')}
          </Button>
        }
      />
      <Filters>
        <SearchField {...list.search} placeholder={t('users.search_placeholder')} />
        <Select
          aria-label={t('users.table.role')}
          value={role}
          onChange={setRole}
          options={[
            { value: '', label: t('users.all_roles') },
            ...roleOptions(['super_admin', ...ASSIGNABLE_ROLES.toReversed()], t),
          ]}
        />
        <FilterPills
          options={STATUSES}
          value={status}
          onChange={setStatus}
          labelOf={key => t(`users.status.${key}`)}
        />
      </Filters>

      {users.data ? (
        <Card title={t('users.list_title', { count: list.found.length })} flush>
          <Table
            bare
            columns={COLUMNS}
            headOf={column => t(`users.table.${column}`)}
            rows={list.paged}
            cellsOf={user => ({
              email: <Ltr>{user.email}</Ltr>,
              name: user.name,
              role: <RoleBadge role={user.role} />,
              status: <ActiveBadge active={user.isActive} />,
              actions: <UserMenu user={user} onEdit={() => setEdited(user)} onChanged={replace} />,
            })}
          />
          {list.found.length === 0 && <EmptyState icon={PAGES.users.icon} title={t('users.empty')} />}
        </Card>
      ) : (
        <Pending operation={users} label={t('users.loading')} />
      )}
      <Pagination {...list.pager} itemLabel={t('nav.users')} />

      {adding && <AddUserDialog users={users.data} onAdded={users.reload} onClose={() => setAdding(false)} />}
      {edited && <EditUserDialog user={edited} onSaved={users.reload} onClose={() => setEdited(undefined)} />}
    </>
  );
}
