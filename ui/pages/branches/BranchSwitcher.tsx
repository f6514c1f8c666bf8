import { Building2, ChevronDown, Lock } from 'lucide-react';
import { useBranch } from '../../shell/contexts/branch.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { Menu, MenuItem, MenuLine, StatusBadge } from '../../shell/kit/index.ts';

/** Chooses the branch by which the screens filter. Users who are bound to a branch only see its name. */
export function BranchSwitcher() {
  const { t, isRTL } = useLanguage();
  const { branches, scopedToBranch, activeBranchId } = useBranch();
  const active = branches.find(({ id }) => id === activeBranchId);

  if (scopedToBranch) {
    return (
      <span className="header-btn branch-pin" title={t('branches.manager_lock_hint')}>
        <Lock className="icon-sm" />
        <BranchName>{active?.name ?? t('branches.switcher_label')}</BranchName>
      </span>
    );
  }
  if (branches.length < 2) return null;

  const button = (
    <button type="button" className="header-btn user-button" title={t('branches.switcher_label')}>
      <Building2 />
      <BranchName>{active?.name ?? t('branches.all_branches')}</BranchName>
      <ChevronDown className="icon-sm" />
    </button>
  );
  return (
    <Menu trigger={button} align={isRTL ? 'start' : 'end'}>
      <BranchOption id={null} label={t('branches.all_branches')} />
      <MenuLine />
      {branches.map(({ id, name, isDefault }) => (
        <BranchOption key={id} id={id} label={name} isDefault={isDefault} />
      ))}
    </Menu>
  );
}

function BranchOption({ id, label, isDefault }: { id: string | null; label: string; isDefault?: boolean }) {
  const { t } = useLanguage();
  const { activeBranchId, setActiveBranchId } = useBranch();
  return (
    <MenuItem selected={id === activeBranchId} onSelect={() => setActiveBranchId(id)}>
      <span className="lines max-w-72" dir="auto">
        {label}
      </span>
      {isDefault && <StatusBadge>{t('branches.badge.default')}</StatusBadge>}
    </MenuItem>
  );
}

const BranchName = ({ children }: { children: string }) => (
  <span className="line-clamp-2 max-w-40 whitespace-normal leading-4" dir="auto">
    {children}
  </span>
);
