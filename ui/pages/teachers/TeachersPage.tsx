import { Archive, Pencil, Plus, Send, Trash2, Upload } from 'lucide-react';
import { useState } from 'react';
import { useNavigate } from 'react-router-dom';
import type { Teacher } from '../../../db/schema/index.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useList } from '../../shell/data/list.ts';
import { useOperation } from '../../shell/data/operations.ts';
import {
  Button,
  Card,
  CardGrid,
  EmptyState,
  FilterPills,
  Filters,
  MenuItem,
  PageHeader,
  Pagination,
  SearchField,
  Skeleton,
} from '../../shell/kit/index.ts';
import { PAGES } from '../../shell/layout/navigation.ts';
import { Pending } from '../../shell/layout/Pending.tsx';
import { BulkImportDialog, teachersImportConfig } from '../bulk-import/index.ts';
import { useInviteAll } from './invitations.ts';
import { TeacherCard } from './TeacherCard.tsx';
import { TeacherFormDialog } from './TeacherFormDialog.tsx';
import { useTeacherRemoval } from './useTeacherRemoval.ts';

const FILTERS = {
  all: () => true,
  active: (teacher: Teacher) => teacher.active,
  inactive: (teacher: Teacher) => !teacher.active,
};

export default function TeachersPage() {
  const t = useVerticalT();
  const navigate = useNavigate();
  const [filter, setFilter] = useState<keyof typeof FILTERS>('all');
  const [edited, setEdited] = useState<Teacher | 'new'>();
  const [importing, setImporting] = useState(false);

  const teachers = useOperation(api.teachers.list, [], { failed: 'teachers.toast.load_failed' });
  const list = useList(teachers.data, {
    searchIn: ({ name, email, phone, specialization }) => [name, email, phone, specialization].join('\n'),
    filter: FILTERS[filter],
    pageSize: 12,
  });
  const inviteAll = useInviteAll();
  const { archive, remove } = useTeacherRemoval('teachers.delete_confirm', teachers.reload);

  const add = (
    <Button variant="primary" icon={Plus} onClick={() => setEdited('new')}>
      {t('teachers.add_btn')}
    </Button>
  );

  function content() {
    if (!teachers.data) return <Pending operation={teachers} placeholder={<Placeholders />} />;
    if (list.found.length === 0) {
      return (
        <Card>
          <EmptyState
            icon={PAGES.teachers.icon}
            title={t('teachers.empty.title')}
            description={t(
              list.search.value ? 'teachers.empty.with_search' : 'teachers.empty.without_search',
            )}
            action={!list.search.value && add}
          />
        </Card>
      );
    }
    return (
      <CardGrid>
        {list.paged.map((teacher, place) => (
          <TeacherCard key={teacher.id} teacher={teacher} place={place}>
            <MenuItem icon={Pencil} onSelect={() => setEdited(teacher)}>
              {t('common.edit')}
            </MenuItem>
            <MenuItem icon={Archive} onSelect={() => archive(teacher)}>
              {t('common.archive')}
            </MenuItem>
            <MenuItem icon={Trash2} danger onSelect={() => remove(teacher)}>
              {t('common.delete')}
            </MenuItem>
          </TeacherCard>
        ))}
      </CardGrid>
    );
  }

  return (
    <>
      <PageHeader
        icon={PAGES.teachers.icon}
        tone={PAGES.teachers.accent}
        title={t('teachers.page_title')}
        subtitle={t('teachers.page_subtitle')}
        actions={
          <>
            <Button
              icon={Send}
              title={t('teachers.backfill.tooltip')}
              busy={inviteAll.busy}
              onClick={inviteAll.ask}
            >
              {t(inviteAll.busy ? 'common.saving' : 'teachers.backfill.button')}
            </Button>
            <Button icon={Archive} onClick={() => navigate('/teachers/archive')}>
              {t('teachers.archived_btn')}
            </Button>
            <Button icon={Upload} onClick={() => setImporting(true)}>
              {t('common.import')}
            </Button>
            {add}
          </>
        }
      />
      <Filters>
        <SearchField {...list.search} placeholder={t('teachers.search_placeholder')} />
        <FilterPills
          options={['all', 'active', 'inactive'] as const}
          value={filter}
          onChange={setFilter}
          labelOf={name => t(`teachers.filter.${name}`)}
          countOf={name => teachers.data?.filter(FILTERS[name]).length}
        />
      </Filters>
      {content()}
      <Pagination {...list.pager} />

      {edited && (
        <TeacherFormDialog
          teacher={edited === 'new' ? undefined : edited}
          onSaved={teachers.reload}
          onClose={() => setEdited(undefined)}
        />
      )}
      {importing && (
        <BulkImportDialog
          config={teachersImportConfig}
          onImported={teachers.reload}
          onClose={() => setImporting(false)}
        />
      )}
    </>
  );
}

const Placeholders = () => (
  <CardGrid>
    {[...Array(8).keys()].map(place => (
      <Skeleton key={place} height={134} borderRadius={12} />
    ))}
  </CardGrid>
);
