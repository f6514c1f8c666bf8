/*
 * Lists the archived groups as searchable cards from which a group can be restored or deleted for
 * good. `loadArchive` fetches them, `useList` searches and pages them, and both operations reload
 * the archive through `after`. The cards are the same as in the active list, but with a plain
 * inactive badge and without menu or term note.
 */
import { ArchiveRestore, Trash2 } from 'lucide-react';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useList } from '../../shell/data/list.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { Button, CardGrid, StatusBadge } from '../../shell/kit/index.ts';
import { ArchivePage } from '../../shell/layout/ArchivePage.tsx';
import { Pending } from '../../shell/layout/Pending.tsx';
import { GroupCard } from './GroupCard.tsx';
import { useRestoreGroup } from './restore.tsx';
import { namesOf } from './searchable.ts';
import { subjectsApart } from './subjects-apart.ts';
import { useGroupDeletion } from './useGroupDeletion.tsx';

export default function GroupsArchivePage() {
  const t = useVerticalT();
  // `loadArchive` is a constant declared further down. That works because it is read when the page
  // renders, after the module has run.
  const groups = useOperation(loadArchive, [], { failed: 'archive.groups.load_failed' });
  const list = useList(groups.data, { searchIn: namesOf, pageSize: 9, inPlace: '' });

  // The returned function also carries `busyWith`, which marks the button of the group that is
  // being worked on.
  const restore = useRestoreGroup({
    done: 'archive.groups.restored',
    failed: 'archive.restore_failed',
    after: groups.reload,
  });
  const remove = useGroupDeletion({
    question: 'archive.groups.delete_confirm',
    refusal: 'archive.groups.has_active_students',
    done: 'archive.groups.deleted',
    failed: 'archive.delete_failed',
    after: groups.reload,
  });

  // Has to stay below the hooks, since React needs them to run in the same order on every render.
  // Until the data is there, they work with undefined.
  if (!groups.data) return <Pending operation={groups} label={t('archive.loading')} />;
  return (
    <ArchivePage
      texts="archive.groups"
      backTo="/groups"
      list={list}
      searchPlaceholder="archive.groups.search_placeholder"
    >
      <CardGrid>
        {list.paged.map(group => (
          <GroupCard
            key={group.id}
            group={group}
            noSchedule={t('archive.groups.no_schedule')}
            footer={
              <p>
                <StatusBadge>{t('archive.groups.inactive_badge')}</StatusBadge>
              </p>
            }
            actions={
              list.isGone(group) ? (
                <Button variant="ghost" disabled>
                  {t('archive.gone')}
                </Button>
              ) : (
                <>
                  <Button
                    variant="ghost"
                    icon={ArchiveRestore}
                    busy={restore.busyWith(group)}
                    onClick={() => restore(group)}
                  >
                    {t('archive.restore')}
                  </Button>
                  <Button
                    variant="danger-quiet"
                    icon={Trash2}
                    busy={remove.busyWith(group)}
                    onClick={() => remove(group)}
                  >
                    {t('archive.delete')}
                  </Button>
                </>
              )
            }
          />
        ))}
      </CardGrid>
    </ArchivePage>
  );
}

/**
 * Logs the failure and throws it again. Without the second throw, the operation would take the
 * load for a success with no data, and its failure text would not be shown.
 */
const loadArchive = () =>
  api.groups
    .listArchived()
    .then(subjectsApart)
    .catch(error => {
      console.error('LOAD_ARCHIVED_GROUPS_ERROR', error);
      throw error;
    });
