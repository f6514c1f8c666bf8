import { Eye, Save, ShieldCheck } from 'lucide-react';
import { useState } from 'react';
import type { GrantedRole, PermissionKey } from '../../../db/permission-catalog.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useForm } from '../../shell/data/form.ts';
import { useOperation } from '../../shell/data/operations.ts';
import {
  Banner,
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
import { buildMatrix, namesOf, toggled } from './matrix.ts';

const ROLES: GrantedRole[] = ['admin', 'moderator', 'teacher', 'staff'];

export default function PermissionsPage() {
  const t = useVerticalT();
  const [role, setRole] = useState<GrantedRole>('admin');
  const [search, setSearch] = useState('');
  const [folded, setFolded] = useState(new Set<string>());

  const grants = useOperation(() => loadRole(role), [role], { failed: 'permissions.load_failed' });
  const { data } = grants;
  const form = useForm({
    initial: data?.stored ?? NOTHING,
    follows: true,
    async save(_, changes) {
      // A save replaces all keys of the role, so changes made elsewhere must be loaded first.
      const { stored } = await loadRole(role);
      await api.permissions.saveRolePermissions(role, keysOf({ ...stored, ...changes }) as PermissionKey[]);
      await grants.reload();
    },
    done: 'permissions.saved',
    failed: 'permissions.save_failed',
  });
  const ticked = new Set(keysOf(form.values));
  const toggle = (keys: string[]) => {
    const next = toggled(ticked, keys);
    form.set(Object.fromEntries(keys.map(key => [key, next.has(key)])));
  };
  /** Discards what wasn't saved. A save that is under way goes on. */
  const chooseRole = (next: GrantedRole) => {
    if (next === role) return;
    form.restart();
    setRole(next);
  };

  const catalogue = data?.catalogue ?? [];
  const matrix = buildMatrix(catalogue, search, t);
  const hidingNothing = new Set(catalogue.filter(row => row.hidesNothing).map(({ key }) => key));
  /** The role gets these back at the next sign-in. */
  const returning = catalogue.filter(row => row.returnsTo.includes(role) && !ticked.has(row.key));

  return (
    <>
      <PageHeader
        icon={PAGES.permissions.icon}
        tone={PAGES.permissions.accent}
        title={t('permissions.page_title')}
        subtitle={t('permissions.page_subtitle')}
        actions={
          <Button variant="primary" icon={Save} busy={form.busy} disabled={!data} onClick={form.submit}>
            {t(form.busy ? 'permissions.saving' : 'permissions.save_btn')}
          </Button>
        }
      />
      <RoleCard role={role} count={data && `${ticked.size}/${data.catalogue.length}`} />
      <Filters>
        <SearchField value={search} onChange={setSearch} placeholder={t('permissions.search_placeholder')} />
        <FilterPills
          options={ROLES}
          value={role}
          onChange={chooseRole}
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
            ticked={ticked}
            hidingNothing={hidingNothing}
            disabled={form.busy}
            onToggle={toggle}
          />
        ))}
      {returning.length > 0 && (
        // Below the table: above it, the warning would move the checkboxes under the pointer.
        <div className="sticky bottom-0 max-h-32 overflow-auto rounded-md bg-surface shadow-md">
          <Banner tone="warning">
            {t('permissions.returning', { names: namesOf(returning, t).join(t('common.list_separator')) })}
          </Banner>
        </div>
      )}
      <p className="hint">{t('permissions.footer_note')}</p>
      <p className="hint flex items-center gap-2">
        <Eye className="size-3" /> {t('permissions.hides_nothing')}
      </p>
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

/** Whether each permission key is ticked. */
type Ticks = { [key: string]: boolean | undefined };

const NOTHING: Ticks = {};
const keysOf = (ticks: Ticks) => Object.keys(ticks).filter(key => ticks[key]);

async function loadRole(role: GrantedRole) {
  const [catalogue, grants] = await Promise.all([
    api.permissions.listAll(),
    api.permissions.listRolePermissions(),
  ]);
  const all = catalogue.map(({ key }) => [key, false]);
  const granted = grants.filter(grant => grant.role === role).map(grant => [grant.permissionKey, true]);
  const stored: Ticks = Object.fromEntries([...all, ...granted]);
  return { catalogue, stored };
}
