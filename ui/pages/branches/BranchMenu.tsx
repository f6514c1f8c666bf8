import { Archive, ArchiveRestore, Pencil, Star } from 'lucide-react';
import type { Branch } from '../../../db/schema/branches.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useAction } from '../../shell/data/operations.ts';
import { Menu, MenuItem } from '../../shell/kit/index.ts';

interface BranchMenuProps {
  branch: Branch;
  onEdit: () => void;
  onChanged: () => void;
}

export function BranchMenu({ branch, onEdit, onChanged: after }: BranchMenuProps) {
  const { t } = useLanguage();
  const { id, isDefault, isArchived } = branch;
  const promote = useAction(() => api.branches.setDefault(id), { done: 'branches.toast.default_set', after });
  const archive = useAction(() => api.branches.archive(id), { done: 'branches.toast.archived', after });
  const restore = useAction(() => api.branches.unarchive(id), { done: 'branches.toast.unarchived', after });

  return (
    <Menu>
      <MenuItem icon={Pencil} onSelect={onEdit}>
        {t('branches.actions.edit')}
      </MenuItem>
      {isArchived && (
        <MenuItem icon={ArchiveRestore} onSelect={restore}>
          {t('branches.actions.unarchive')}
        </MenuItem>
      )}
      {!isArchived && !isDefault && (
        <>
          <MenuItem icon={Star} onSelect={promote}>
            {t('branches.actions.make_default')}
          </MenuItem>
          <MenuItem icon={Archive} onSelect={archive}>
            {t('branches.actions.archive')}
          </MenuItem>
        </>
      )}
    </Menu>
  );
}
