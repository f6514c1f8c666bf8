import { Archive, ArchiveRestore, ArrowLeft, Eye, Trash2 } from 'lucide-react';
import { useNavigate } from 'react-router-dom';
import { toast } from 'sonner';
import type { Semester } from '../../../db/schema/index.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useList } from '../../shell/data/list.ts';
import { useAction, useOperation } from '../../shell/data/operations.ts';
import {
  Button,
  Card,
  CardGrid,
  EmptyState,
  Filters,
  MenuItem,
  PageHeader,
  Pagination,
  SearchField,
  StatusBadge,
} from '../../shell/kit/index.ts';
import { Pending } from '../../shell/layout/Pending.tsx';
import { SemesterCard } from './SemesterCard.tsx';
import { useDeleteSemester } from './useDeleteSemester.ts';

export default function SemestersArchivePage() {
  const t = useVerticalT();
  const navigate = useNavigate();
  const semesters = useOperation(api.semesters.listArchived, [], { failed: 'archive.load_failed' });
  const list = useList(semesters.data, semester => semester.name, 12);

  const restore = useAction(({ id }: Semester) => api.semesters.restore(id).then(semesters.reload), {
    done: 'archive.restored',
    failed: 'archive.semesters.restore_failed',
  });
  const remove = useDeleteSemester(semesters.reload, {
    question: 'archive.semesters.delete_confirm',
    hasGroups: 'archive.semesters.has_groups',
    done: 'archive.deleted',
    failed: 'archive.semesters.delete_failed',
  });

  if (!semesters.data) return <Pending operation={semesters} />;
  return (
    <>
      <PageHeader
        icon={Archive}
        title={t('archive.semesters.page_title')}
        subtitle={t('archive.semesters.page_subtitle')}
        actions={
          <Button icon={ArrowLeft} onClick={() => navigate('/semesters')}>
            {t('archive.semesters.back_btn')}
          </Button>
        }
      />
      <Filters>
        <SearchField {...list.search} placeholder={t('archive.search_placeholder')} />
      </Filters>
      {list.paged.length === 0 && (
        <Card>
          <EmptyState icon={Archive} title={t('archive.semesters.empty')} />
        </Card>
      )}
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
      <Pagination {...list.pager} itemLabel={t('archive.semesters.item_label')} />
    </>
  );
}
