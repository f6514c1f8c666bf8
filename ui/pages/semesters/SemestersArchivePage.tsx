import { ArchiveRestore, Eye, Trash2 } from 'lucide-react';
import { toast } from 'sonner';
import type { Semester } from '../../../db/schema/index.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useDelete } from '../../shell/data/delete.ts';
import { useList } from '../../shell/data/list.ts';
import { useAction, useOperation } from '../../shell/data/operations.ts';
import { CardGrid, MenuItem, StatusBadge } from '../../shell/kit/index.ts';
import { ArchivePage } from '../../shell/layout/ArchivePage.tsx';
import { Pending } from '../../shell/layout/Pending.tsx';
import { SemesterCard } from './SemesterCard.tsx';

export default function SemestersArchivePage() {
  const t = useVerticalT();
  const semesters = useOperation(api.semesters.listArchived, [], { failed: 'archive.load_failed' });
  const list = useList(semesters.data, { searchIn: semester => semester.name, pageSize: 12 });

  const restore = useAction(({ id }: Semester) => api.semesters.restore(id), {
    done: 'archive.restored',
    failed: 'archive.semesters.restore_failed',
    after: semesters.reload,
  });
  const remove = useDelete({
    remove: ({ id }: Semester) => api.semesters.delete(id),
    usedBy: { count: ({ id }) => api.semesters.countGroups(id), refusal: 'archive.semesters.has_groups' },
    question: 'archive.semesters.delete_confirm',
    nameOf: ({ name }) => name,
    done: 'archive.deleted',
    failed: 'archive.semesters.delete_failed',
    after: semesters.reload,
  });

  if (!semesters.data) return <Pending operation={semesters} />;
  return (
    <ArchivePage texts="archive.semesters" backTo="/semesters" list={list}>
      <CardGrid>
        {list.paged.map(semester => (
          <SemesterCard
            key={semester.id}
            semester={semester}
            badge={<StatusBadge>{t('archive.semesters.archived_badge')}</StatusBadge>}
          >
            <MenuItem icon={Eye} onSelect={() => toast(t('archive.view_details_coming_soon'))}>
              {t('archive.view_details')}
            </MenuItem>
            <MenuItem icon={ArchiveRestore} onSelect={() => restore(semester)}>
              {t('archive.restore')}
            </MenuItem>
            <MenuItem icon={Trash2} danger onSelect={() => remove(semester)}>
              {t('archive.delete')}
            </MenuItem>
          </SemesterCard>
        ))}
      </CardGrid>
    </ArchivePage>
  );
}
