import { Building2, Plus, Star } from 'lucide-react';
import { useState } from 'react';
import type { Branch } from '../../../db/schema/branches.ts';
import { useBranch } from '../../shell/contexts/branch.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { orderBy } from '../../shell/data/list.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { Button, Card, cx, EmptyState, StatusBadge, Table } from '../../shell/kit/index.ts';
import { Pending } from '../../shell/layout/Pending.tsx';
import { BranchForm } from './BranchForm.tsx';
import { BranchMenu } from './BranchMenu.tsx';

const COLUMNS = {
  name: 'name',
  address: 'text',
  phone: 'phone',
  actions: 'menu',
} as const;

const byName = orderBy((branch: Branch) => branch.name);
const inOrder = (a: Branch, b: Branch) =>
  Number(b.isDefault) - Number(a.isDefault) || Number(a.isArchived) - Number(b.isArchived) || byName(a, b);

export function BranchesTab() {
  const { t } = useLanguage();
  const context = useBranch();
  const [edited, setEdited] = useState<Branch | 'new'>();
  const branches = useOperation(() => api.branches.list({ includeArchived: true }), []);

  // Also for the header's switcher and the branch fields of other screens.
  const reload = () => Promise.all([branches.reload(), context.reload()]);

  return (
    <Card
      icon={Building2}
      tone="sky"
      title={t('branches.title')}
      description={t('branches.subtitle')}
      actions={
        <Button variant="primary" icon={Plus} onClick={() => setEdited('new')}>
          {t('branches.new_branch')}
        </Button>
      }
      flush={Boolean(branches.data)}
    >
      {!branches.data ? (
        <Pending operation={branches} />
      ) : branches.data.length === 0 ? (
        <EmptyState icon={Building2} title={t('branches.empty.body')} />
      ) : (
        <Table
          bare
          columns={COLUMNS}
          headOf={column => column !== 'actions' && t(`branches.col.${column}`)}
          rows={branches.data.toSorted(inOrder)}
          cellsOf={branch => ({
            name: <BranchName {...branch} />,
            address: branch.address,
            phone: branch.phone,
            actions: <BranchMenu branch={branch} onEdit={() => setEdited(branch)} onChanged={reload} />,
          })}
        />
      )}
      {edited && (
        <BranchForm
          branch={edited === 'new' ? undefined : edited}
          onSaved={reload}
          onClose={() => setEdited(undefined)}
        />
      )}
    </Card>
  );
}

function BranchName({ name, isDefault, isArchived }: Branch) {
  const { t } = useLanguage();
  return (
    <span className="flex items-center gap-2">
      <bdi className={cx('lines', isArchived && 'muted')}>{name}</bdi>
      {isDefault && (
        <StatusBadge variant="info" icon={Star}>
          {t('branches.badge.default')}
        </StatusBadge>
      )}
      {isArchived && <StatusBadge>{t('branches.badge.archived')}</StatusBadge>}
    </span>
  );
}
