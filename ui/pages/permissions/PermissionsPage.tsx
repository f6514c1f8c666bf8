import { Save, ShieldCheck } from 'lucide-react';
import { useState } from 'react';
import type { GrantedRole, PermissionKey } from '../../../host/lib/identity/permission-catalog.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useAction, useOperation } from '../../shell/data/operations.ts';
import {
  Button,
  EmptyState,
  FilterPills,
  Filters,
  IconTile,
  Ltr,
  PageHeader,
  SearchField,
  StatusBadge,
} from '../../shell/kit/index.ts';
import { PAGES } from '../../shell/layout/navigation.ts';
import { Pending } from '../../shell/layout/Pending.tsx';
import { CategoryCard } from './CategoryCard.tsx';
import { buildMatrix, toggled } from './matrix.ts';

const ROLES: GrantedRole[] = ['admin', 'moderator', 'teacher', 'staff'];

export default function PermissionsPage() {
  const t = useVerticalT();
  const [role, setRole] = useState<GrantedRole>('admin');
  const [search, setSearch] = useState('');
  const [folded, setFolded] = useState(new Set<string>());

  // The ticks live in the loaded data, and so belong to the role that they were loaded for and to no other.
  const grants = useOperation(() => loadRole(role), [role], { failed: 'permissions.load_failed' });
  const { data } = grants;
  const toggle = (keys: string[]) =>
    grants.setData(last => ({ ...last, ticked: toggled(last.ticked, keys) }));

  const save = useAction(
    async (ticked: Set<string>) => {
      await api.permissions.saveRolePermissions(role, [...ticked] as PermissionKey[]);
      await grants.reload();
    },
    { done: 'permissions.saved', failed: 'permissions.save_failed' },
  );

  const matrix = buildMatrix(data?.catalogue ?? [], search, t);
  return (
    <>
      <PageHeader
        icon={PAGES.permissions.icon}
        tone={PAGES.permissions.accent}
        title={t('permissions.page_title')}
        subtitle={t('permissions.page_subtitle')}
        actions={
          <Button
            variant="primary"
            icon={Save}
            busy={save.busy}
            disabled={!data}
            onClick={() => data && save(data.ticked)}
          >
            {t(save.busy ? 'permissions.saving' : 'permissions.save_btn')}
          </Button>
        }
      />
      <RoleCard role={role} count={data && `${data.ticked.size}/${data.catalogue.length}`} />
      <Filters>
        <SearchField value={search} onChange={setSearch} placeholder={t('permissions.search_placeholder')} />
        <FilterPills
          options={ROLES}
          value={role}
          onChange={setRole}
          labelOf={key => <span className="capitalize">{t(`users.role.${key}`)}</span>}
        />
      </Filters>

      {!data && <Pending operation={grants} label={t('permissions.loading')} />}
      {data && matrix.length === 0 && <EmptyState icon={ShieldCheck} title={t('common.no_results')} />}
      {data &&
        matrix.map(section => (
          <CategoryCard
            key={section.category}
            {...section}
            open={!folded.has(section.category)}
            onFold={() => setFolded(toggled(folded, [section.category]))}
            ticked={data.ticked}
            disabled={save.busy}
            onToggle={toggle}
          />
        ))}
      <p className="hint">{t('permissions.footer_note')}</p>
    </>
  );
}

function RoleCard({ role, count }: { role: GrantedRole; count?: string }) {
  const t = useVerticalT();
  return (
    <section className="card flex items-center gap-3 p-4">
      <IconTile icon={ShieldCheck} tone="primary" size="lg" />
      <div className="flex-1">
        <div className="flex items-center gap-2">
          <h2 className="text-lg capitalize">{t(`users.role.${role}`)}</h2>
          <StatusBadge>{t('permissions.preset_badge')}</StatusBadge>
        </div>
        <p className="muted text-sm">{t(`permissions.role_descriptions.${role}`)}</p>
      </div>
      <p className="grid justify-items-end">
        <b className="font-semibold text-xl">
          <Ltr>{count ?? '—'}</Ltr>
        </b>
        <span className="faint text-xs">{t('permissions.total_permissions')}</span>
      </p>
    </section>
  );
}

async function loadRole(role: GrantedRole) {
  const [catalogue, grants] = await Promise.all([
    api.permissions.listAll(),
    api.permissions.listRolePermissions(),
  ]);
  const ticked = new Set<string>(
    grants.filter(grant => grant.role === role).map(grant => grant.permissionKey),
  );
  return { catalogue, ticked };
}
