import { ArchiveRestore, Eye, Trash2 } from 'lucide-react';
import { useNavigate } from 'react-router-dom';
import type { Teacher } from '../../../db/schema/index.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useDelete } from '../../shell/data/delete.ts';
import { useList } from '../../shell/data/list.ts';
import { useAction, useOperation } from '../../shell/data/operations.ts';
import { CardGrid, Menu, MenuItem } from '../../shell/kit/index.ts';
import { ArchivePage } from '../../shell/layout/ArchivePage.tsx';
import { Pending } from '../../shell/layout/Pending.tsx';
import { TeacherAvatar } from './TeacherAvatar.tsx';
import { TeacherName } from './TeacherName.tsx';
import { useRemovalQuestion } from './useRemovalQuestion.ts';

export default function TeachersArchivePage() {
  const { t } = useLanguage();
  const navigate = useNavigate();
  const teachers = useOperation(() => api.teachers.listArchived({ asShown: true }), [], {
    failed: 'archive.load_failed',
  });
  const list = useList(teachers.data, {
    searchIn: ({ name, specialization }) => [name, specialization].join('\n'),
    pageSize: 12,
  });

  const restore = useAction(({ id }: Teacher) => api.teachers.restore(id), {
    done: 'archive.restored',
    failed: 'archive.restore_failed',
    after: teachers.reload,
  });
  const remove = useDelete({
    remove: ({ id }: Teacher) => api.teachers.delete(id),
    usedBy: { count: ({ id }) => api.teachers.countGroups(id), refusal: 'archive.teachers.has_groups' },
    question: useRemovalQuestion('archive.delete_permanent_confirm'),
    done: 'archive.deleted',
    failed: 'archive.delete_failed',
    after: teachers.reload,
  });

  if (!teachers.data) return <Pending operation={teachers} label={t('archive.loading')} />;
  return (
    <ArchivePage texts="archive.teachers" backTo="/teachers" list={list}>
      <CardGrid>
        {list.paged.map(teacher => (
          <article key={teacher.id} className="card flex items-center gap-3 p-4">
            <TeacherAvatar teacher={teacher} size="lg" />
            <div className="min-w-0 flex-1">
              <h2 className="lines font-semibold">
                <TeacherName teacher={{ name: teacher.name, title: teacher.title }} />
              </h2>
              <p className="lines text-ink-2 text-sm">
                <bdi>{teacher.specialization}</bdi>
              </p>
            </div>
            <Menu>
              <MenuItem icon={Eye} onSelect={() => navigate(`/teachers/${teacher.id}`)}>
                {t('archive.view')}
              </MenuItem>
              <MenuItem icon={ArchiveRestore} onSelect={() => restore(teacher)}>
                {t('archive.restore')}
              </MenuItem>
              <MenuItem icon={Trash2} danger onSelect={() => remove(teacher)}>
                {t('archive.delete')}
              </MenuItem>
            </Menu>
          </article>
        ))}
      </CardGrid>
    </ArchivePage>
  );
}
