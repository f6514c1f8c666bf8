import { Archive, ArchiveRestore, Pencil, Star } from 'lucide-react';
import type { Branch } from '../../../db/schema/branches.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useAction } from '../../shell/data/operations.ts';
import { cx, Ltr, Menu, MenuItem, StatusBadge } from '../../shell/kit/index.ts';

interface BranchRowProps {
  branch: Branch;
  onEdit: () => void;
  onChanged: () => void;
}

export function BranchRow({ branch, onEdit, onChanged: after }: BranchRowProps) {
  const { t } = useLanguage();
  const { id, isDefault, isArchived } = branch;
  const promote = useAction(() => api.branches.setDefault(id), { done: 'branches.toast.default_set', after });
  const archive = useAction(() => api.branches.archive(id), {
    done: ({ studentsCount = 0, groupsCount = 0 }) =>
      studentsCount + groupsCount > 0
        ? { key: 'branches.toast.archived_in_use', params: { students: studentsCount, groups: groupsCount } }
        : 'branches.toast.archived',
    after,
  });
  const restore = useAction(() => api.branches.unarchive(id), { done: 'branches.toast.unarchived', after });

  return (
    <tr>
      <td className="name">
        <span className="flex items-center gap-2">
          <bdi className={cx('truncate', isArchived && 'muted')}>{branch.name}</bdi>
          {isDefault && (
            <StatusBadge variant="info" icon={Star}>
              {t('branches.badge.default')}
            </StatusBadge>
          )}
          {isArchived && <StatusBadge>{t('branches.badge.archived')}</StatusBadge>}
        </span>
      </td>
      <td className="lines">{branch.address && <bdi>{branch.address}</bdi>}</td>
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
