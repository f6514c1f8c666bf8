/*
 * Lists archived subjects and lets the user restore or delete them. One operation loads grades and
 * subjects together; its data feeds useSubjectList, which searches, filters and pages the rows for
 * SubjectsTable. Restoring and deleting both reload the archive afterwards. A row handled this way
 * can stay on the page, with a note in place of its buttons, so that the rows below don't jump.
 */
import { ArchiveRestore, Trash2 } from 'lucide-react';
import type { SubjectWithRelations } from '../../../host/handlers/subjects.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useDelete } from '../../shell/data/delete.ts';
import { useAction, useOperation } from '../../shell/data/operations.ts';
import { Button, Card, StatusBadge } from '../../shell/kit/index.ts';
import { ArchivePage } from '../../shell/layout/ArchivePage.tsx';
import { Pending } from '../../shell/layout/Pending.tsx';
import { SubjectsTable } from './SubjectsTable.tsx';
import { SubjectTeacherAvatars } from './SubjectTeacherAvatars.tsx';
import { useSubjectList } from './useSubjectList.tsx';

/**
 * Both requests run at once, and if either fails the whole load fails. Grades are needed for the
 * options of the level filter.
 */
async function loadArchive() {
  const [grades, subjects] = await Promise.all([
    api.grades.listAll(),
    api.subjects.listArchived({ asShown: true }),
  ]);
  return { grades, subjects };
}

export default function SubjectsArchivePage() {
  const t = useVerticalT();
  const archive = useOperation(loadArchive, [], { failed: 'archive.subjects.load_failed' });
  // The constant '' means that a reload after restoring doesn't alter the list's inPlace key; only
  // the level filter does. That lets a restored row remain with its note. A count of subjects here
  // would change the key on each restore.
  const { list, levelFilter } = useSubjectList(archive.data, { inPlace: '' });

  const restore = useAction(({ id }: SubjectWithRelations) => api.subjects.restore(id), {
    done: 'archive.restored',
    failed: 'archive.restore_failed',
    after: archive.reload,
  });
  // Deletion is tied to the number of groups: useDelete gets that count along with the text for
  // refusing, besides the question to confirm.
  const remove = useDelete({
    remove: ({ id }: SubjectWithRelations) => api.subjects.delete(id),
    usedBy: { count: subject => subject.groupsCount, refusal: 'archive.subjects.has_groups' },
    question: 'archive.subjects.delete_confirm',
    nameOf: ({ name }) => name,
    done: 'archive.deleted',
    failed: 'archive.delete_failed',
    after: archive.reload,
  });

  // This return must stay below the hooks above, since React needs them to run in the same order
  // on each render. They therefore have to accept data that is still undefined.
  if (!archive.data) return <Pending operation={archive} label={t('archive.loading')} />;
  return (
    <ArchivePage
      texts="archive.subjects"
      backTo="/subjects"
      list={list}
      searchPlaceholder="subjects.search_placeholder"
      filters={levelFilter}
    >
      <Card flush title={t('archive.subjects.list_title', { count: list.found.length })}>
        <SubjectsTable
          subjects={list.paged}
          all={archive.data.subjects}
          actionsWidth={220}
          cellsOf={subject => ({
            teachers: <SubjectTeacherAvatars teachers={subject.assignedTeachers} plain />,
            groups: subject.groupsCount,
            status: <StatusBadge variant="warning">{t('common.archived')}</StatusBadge>,
            actions: list.isGone(subject) ? (
              <span className="hint">{t('archive.gone')}</span>
            ) : (
              <div className="flex justify-end gap-2">
                <Button
                  size="sm"
                  icon={ArchiveRestore}
                  busy={restore.busyWith(subject)}
                  onClick={() => restore(subject)}
                >
                  {t('archive.restore')}
                </Button>
                <Button size="sm" variant="danger-quiet" icon={Trash2} onClick={() => remove(subject)}>
                  {t('archive.delete')}
                </Button>
              </div>
            ),
          })}
        />
      </Card>
    </ArchivePage>
  );
}
