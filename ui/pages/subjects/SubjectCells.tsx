import { Archive, Pencil, Trash2 } from 'lucide-react';
import type { Subject } from '../../../db/schema/index.ts';
import type { SubjectWithRelations } from '../../../host/handlers/subjects.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useDelete } from '../../shell/data/delete.ts';
import { refuse, useAction } from '../../shell/data/operations.ts';
import { Menu, MenuItem, StatusBadge, Switch } from '../../shell/kit/index.ts';

interface SubjectSwitchProps {
  subject: SubjectWithRelations;
  onSwitched: (subject: Subject) => void;
}

export function SubjectSwitch({ subject, onSwitched }: SubjectSwitchProps) {
  const t = useVerticalT();
  const active = subject.status === 'active';
  const locked = active && subject.groupsCount > 0;
  const toggle = useAction(
    async () => {
      if (locked) refuse('subjects.toast.cannot_deactivate_with_groups');
      return api.subjects.setStatus(subject.id, active ? 'inactive' : 'active');
    },
    {
      done: active ? 'subjects.toast.disabled' : 'subjects.toast.enabled',
      failed: 'subjects.toast.status_failed',
      after: onSwitched,
    },
  );
  const title = t(
    `subjects.switch_title.${locked ? 'cannot_deactivate' : active ? 'deactivate' : 'activate'}`,
  );
  return (
    <span className="flex w-fit" title={title}>
      <Switch checked={active} disabled={locked} onChange={() => toggle()} aria-label={title} />
    </span>
  );
}

interface SubjectMenuProps {
  subject: SubjectWithRelations;
  onEdit: () => void;
  /** Called after archiving or deleting. */
  onGone: () => void;
}

export function SubjectMenu({ subject, onEdit, onGone }: SubjectMenuProps) {
  const t = useVerticalT();
  const archive = useAction(() => api.subjects.archive(subject.id), {
    done: 'subjects.toast.archived',
    failed: 'subjects.toast.archive_failed',
    after: onGone,
  });
  const remove = useDelete({
    remove: ({ id }: Subject) => api.subjects.delete(id),
    usedBy: { count: () => subject.groupsCount, refusal: 'subjects.toast.cannot_delete_with_groups' },
    question: 'subjects.delete_confirm',
    nameOf: ({ name }) => name,
    done: 'subjects.toast.deleted',
    failed: 'subjects.toast.delete_failed',
    after: onGone,
  });
  return (
    <Menu>
      <MenuItem icon={Pencil} onSelect={onEdit}>
        {t('common.edit')}
      </MenuItem>
      <MenuItem icon={Archive} onSelect={() => archive()}>
        {t('common.archive')}
      </MenuItem>
      <MenuItem icon={Trash2} danger onSelect={() => remove(subject)}>
        {t('common.delete')}
      </MenuItem>
    </Menu>
  );
}

export function SubjectGroupsBadge({ count }: { count: number }) {
  const t = useVerticalT();
  return (
    <span title={t(count > 0 ? 'subjects.groups_badge.has_groups' : 'subjects.groups_badge.no_groups')}>
      <StatusBadge variant={count > 0 ? 'peach' : 'neutral'}>{count}</StatusBadge>
    </span>
  );
}
