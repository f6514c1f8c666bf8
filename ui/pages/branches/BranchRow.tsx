import { Archive, ArchiveRestore, Pencil, Star } from 'lucide-react';
import type { Branch } from '../../../db/schema/branches.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useAction } from '../../shell/data/operations.ts';
import { Ltr, Menu, MenuItem, StatusBadge } from '../../shell/kit/index.ts';

interface BranchRowProps {
  branch: Branch;
  onEdit: () => void;
  onChanged: () => void;
}

export function BranchRow({ branch, onEdit, onChanged: after }: BranchRowProps) {
  const { t } = useLanguage();
  const { id, isDefault, isArchived } = branch;
  const promote = useAction(() => api.branches.setDefault(id), { done: 'branches.toast.default_set', after });
  const archive = useAction(() => api.branches.archive(id), { done: 'branches.toast.archived', after });
  const restore = useAction(() => api.branches.unarchive(id), { done: 'branches.toast.unarchived', after });

  return (
    <tr>
      <td className="name">
        <span className="flex items-center gap-2">
          <bdi className={isArchived ? 'muted' : undefined}>{branch.name}</bdi>
          {isDefault && (
            <StatusBadge variant="info" icon={Star}>
              {t('branches.badge.default')}
            </StatusBadge>
          )}
          {isArchived && <StatusBadge>{t('branches.badge.archived')}</StatusBadge>}
        </span>
      </td>
      <td>
        {branch.address && (
          <div className="min-w-48 whitespace-normal">
            <bdi>{branch.address}</bdi>
          </div>
        )}
      </td>
      <td>
        <Ltr>{branch.phone}</Ltr>
      </td>
      <td className="tight">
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
      </td>
    </tr>
  );
}
