import { ListChecks, Plus, Upload } from 'lucide-react';
import { useState } from 'react';
import { useSearchParams } from 'react-router-dom';
import { searcher } from '../../../common/search.ts';
import type { Student } from '../../../db/schema/index.ts';
import { useBranch } from '../../shell/contexts/branch.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useDebounced } from '../../shell/data/debounced.ts';
import { type List, useList } from '../../shell/data/list.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { LookAgain } from '../../shell/data/outdated.ts';
import {
  Button,
  Card,
  EmptyState,
  Filters,
  PageHeader,
  Pagination,
  SearchField,
  SelectionBar,
  useSelection,
} from '../../shell/kit/index.ts';
import { PAGES } from '../../shell/layout/navigation.ts';
import { Pending } from '../../shell/layout/Pending.tsx';
import { InOtherBranch } from '../branches/index.ts';
import { BulkImportDialog, studentsImportConfig } from '../bulk-import/index.ts';
import { BulkAssignTierDialog } from '../memberships/index.ts';
import { DeleteStudentDialog } from './DeleteStudentDialog.tsx';
import { StudentFormDialog } from './StudentFormDialog.tsx';
import { StudentsTable } from './StudentsTable.tsx';

const PAGE_SIZE = 10;
const LOADING = { failed: 'students.toast.load_failed', silent: true } as const;

const searchIn = ({ fullName, phone, parentPhone, email, grade }: Student) =>
  [fullName, phone, parentPhone, email, grade].join('\n');

/** Whether a student of another branch fits the search better. Otherwise he would be registered again. */
function useIsElsewhere({ search, fit }: List<Student>, branchId?: string) {
  const asked = useDebounced(branchId && fit < 2 ? search.value.trim() : '', 250);
  const { data } = useOperation(
    () => (asked ? api.students.search(asked, { asShown: true }) : undefined),
    [asked],
    LOADING,
  );
  const fitOf = searcher(asked);
  return data?.some(
    student => ![branchId, null].includes(student.branchId) && fitOf(searchIn(student)) > fit,
  );
}

export default function StudentsPage() {
  const { t } = useLanguage();
  const { branchFilter: branchId } = useBranch();
  const [edited, setEdited] = useState<Student | 'new'>();
  const [deleted, setDeleted] = useState<Student>();
  const [dialog, setDialog] = useState<'import' | 'tier'>();
  const [selecting, setSelecting] = useState(useSearchParams()[0].has('select'));
  const selection = useSelection();

  /** `beginning` fills the first page while all students load: in a large centre, that takes seconds. */
  const students = useOperation(() => api.students.list({ branchId, asShown: true }), [branchId], {
    ...LOADING,
    keepPrevious: true,
    beginning: () => api.students.listRecent({ branchId, asShown: true, limit: PAGE_SIZE }),
  });
  const { data: known, isPart } = students;
  const list = useList(known, { searchIn, pageSize: PAGE_SIZE });
  const waitsForAll = isPart && list.search.value.trim() !== '';
  const shown = waitsForAll ? [] : list.paged;
  const isElsewhere = useIsElsewhere(list, known && !isPart ? branchId : undefined);
  // Only for the visible rows: for a large centre's students, this takes longer than loading the students.
  const shownIds = shown.map(({ id }) => id).join();
  const enrolments = useOperation(
    () =>
      shownIds ? api.students.listActiveEnrollments({ ids: shownIds.split(','), asShown: true }) : undefined,
    [shownIds],
    LOADING,
  );

  function show(saved: Student) {
    const place = known?.findIndex(({ id }) => id === saved.id) ?? -1;
    // A branch also lists students of other branches who were in its groups. They stay if their branch hasn't changed.
    const isHere = (row: Student) => !branchId || [row.branchId, branchId, null].includes(saved.branchId);
    students.setData(rows =>
      rows.some(({ id }) => id === saved.id)
        ? rows.flatMap(row => (row.id !== saved.id ? row : isHere(row) ? saved : []))
        : [saved, ...rows],
    );
    if (edited !== 'new') return;
    // No toast confirms a new student, so make the row visible: clear the search and go to its page.
    list.search.onChange('');
    list.pager.onPageChange(Math.floor(Math.max(place, 0) / PAGE_SIZE));
  }

  function select(on: boolean) {
    setSelecting(on);
    selection.clear();
  }

  const addButton = (
    <Button variant="primary" icon={Plus} onClick={() => setEdited('new')}>
      {t('students.add_btn')}
    </Button>
  );
  return (
    <>
      <PageHeader
        icon={PAGES.students.icon}
        tone={PAGES.students.accent}
        title={t('students.page_title')}
        subtitle={t('students.total_subtitle', { count: isPart ? '—' : (known?.length ?? '—') })}
        actions={
          <>
            <Button
              variant={selecting ? 'soft' : 'outline'}
              icon={ListChecks}
              title={t('students.toolbar.select_mode')}
              onClick={() => select(!selecting)}
            >
              {t(selecting ? 'students.toolbar.exit_select' : 'students.toolbar.select_mode')}
            </Button>
            <Button icon={Upload} onClick={() => setDialog('import')}>
              {t('common.import')}
            </Button>
            {addButton}
          </>
        }
      />
      <Filters>
        <SearchField {...list.search} placeholder={t('students.search_full_placeholder')} />
      </Filters>
      <Pending
        operation={{
          ...students,
          data: waitsForAll ? undefined : known,
          error: students.error ?? enrolments.error,
        }}
      />
      {shown.length > 0 && (
        <StudentsTable
          students={shown}
          enrolments={enrolments.error ? {} : enrolments.data}
          selection={selecting ? selection : undefined}
          onEdit={setEdited}
          onDelete={setDeleted}
        />
      )}
      {isElsewhere && <InOtherBranch icon={PAGES.students.icon} title={t('students.in_other_branch')} />}
      {known && !isPart && list.found.length === 0 && !isElsewhere && (
        <Card>
          {list.search.value && <LookAgain />}
          <EmptyState
            icon={PAGES.students.icon}
            title={t(known.length > 0 ? 'common.no_results' : 'students.empty.title')}
            description={t(list.search.value ? 'students.empty.with_search' : 'students.empty.subtitle')}
            action={!list.search.value && addButton}
          />
        </Card>
      )}
      {!waitsForAll && <Pagination {...list.pager} isPart={isPart} />}

      {selection.ids.length > 0 && (
        <SelectionBar
          label={t('students.toolbar.selected_count', { n: selection.ids.length })}
          hint={t('students.toolbar.selected_hint')}
          onClear={() => select(false)}
          clearLabel={t('students.toolbar.exit_select')}
        >
          <Button variant="primary" size="sm" icon={PAGES.memberships.icon} onClick={() => setDialog('tier')}>
            {t('students.toolbar.assign_tier')}
          </Button>
        </SelectionBar>
      )}
      {dialog === 'tier' && known && (
        <BulkAssignTierDialog
          students={known
            .filter(({ id }) => selection.has(id))
            .map(({ id, fullName }) => ({ id, name: fullName }))}
          onAssigned={() => select(false)}
          onClose={() => setDialog(undefined)}
        />
      )}
      {edited && (
        <StudentFormDialog
          student={edited === 'new' ? undefined : edited}
          onSaved={show}
          onClose={() => setEdited(undefined)}
        />
      )}
      {deleted && (
        <DeleteStudentDialog
          student={deleted}
          onDeleted={() => {
            students.setData(rows => rows.filter(({ id }) => id !== deleted.id));
            selection.boxOf([deleted.id]).onChange(false);
          }}
          onClose={() => setDeleted(undefined)}
        />
      )}
      {dialog === 'import' && (
        <BulkImportDialog
          config={studentsImportConfig}
          onImported={students.reload}
          onClose={() => setDialog(undefined)}
        />
      )}
    </>
  );
}
