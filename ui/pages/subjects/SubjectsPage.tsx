/*
 * Shows the catalogue of subjects that aren't archived, with search, filters, paging, and dialogs
 * to add, edit or import. A single operation loads teachers, grades and subjects; the list, the
 * table and the form all read from that result. Saving, importing and archiving reload it, while
 * switching a subject on or off patches the loaded copy instead. Page state holds just the status
 * filter and which dialog is open.
 */
import { Archive, Plus, Upload } from 'lucide-react';
import { useState } from 'react';
import { useNavigate } from 'react-router-dom';
import type { Subject } from '../../../db/schema/index.ts';
import type { SubjectWithRelations } from '../../../host/handlers/subjects.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useOperation } from '../../shell/data/operations.ts';
import {
  Button,
  Card,
  EmptyState,
  FilterPills,
  Filters,
  PageHeader,
  Pagination,
  SearchField,
} from '../../shell/kit/index.ts';
import { PAGES } from '../../shell/layout/navigation.ts';
import { Pending } from '../../shell/layout/Pending.tsx';
import { BulkImportDialog, subjectsImportConfig } from '../bulk-import/index.ts';
import { SubjectGroupsBadge, SubjectMenu, SubjectSwitch } from './SubjectCells.tsx';
import { SubjectForm } from './SubjectForm.tsx';
import { SubjectsTable } from './SubjectsTable.tsx';
import { SubjectTeacherAvatars } from './SubjectTeacherAvatars.tsx';
import { useSubjectList } from './useSubjectList.tsx';

/**
 * 'all' is a choice of the filter and no status of a subject; useSubjectList lets everything
 * through for it.
 */
const STATUSES = ['all', 'active', 'inactive'] as const;

/**
 * The teachers loaded here are the active ones, so the form has to take the names of archived
 * teachers from the subject itself.
 */
async function loadCatalogue() {
  const [teachers, grades, subjects] = await Promise.all([
    api.teachers.listActive(),
    api.grades.listAll(),
    api.subjects.list(),
  ]);
  return { teachers, grades, subjects };
}

export default function SubjectsPage() {
  const t = useVerticalT();
  const navigate = useNavigate();
  const [status, setStatus] = useState<(typeof STATUSES)[number]>('all');
  // Undefined means the form is closed, 'new' opens it empty, and a subject opens it for editing.
  // The form also waits for data, as it needs grades and teachers.
  const [edited, setEdited] = useState<SubjectWithRelations | 'new'>();
  const [importing, setImporting] = useState(false);

  const catalogue = useOperation(loadCatalogue, [], {
    failed: 'subjects.toast.load_failed',
  });
  const { data, reload, setData } = catalogue;
  // A subject that is switched off stays where it is, one that is archived or deleted goes.
  const { list, levelFilter } = useSubjectList(data, { status, inPlace: data?.subjects.length ?? 0 });

  // The spread order matters: new fields overwrite old ones, while relations that a plain Subject
  // lacks, such as assignedTeachers, survive from the loaded row. The number of subjects stays the
  // same, say 12, so the inPlace key is unchanged and the row keeps its place even under a status
  // filter it no longer meets. Archiving one makes it 11 after the reload, and the key changes.
  const showSwitched = (switched: Subject) =>
    setData(last => ({
      ...last,
      subjects: last.subjects.map(subject =>
        subject.id === switched.id ? { ...subject, ...switched } : subject,
      ),
    }));

  // One element serves both the page header and the empty list. It is disabled until the data is
  // there.
  const addSubject = (
    <Button variant="primary" icon={Plus} disabled={!data} onClick={() => setEdited('new')}>
      {t('subjects.add_btn')}
    </Button>
  );
  // Called as a function rather than rendered as a component: a component defined here would be a
  // new type on each render, and React would remount the table. The empty list offers the add
  // button only if nothing narrows it, since an unmatched search doesn't mean that subjects are
  // missing.
  function content() {
    if (!data) return <Pending operation={catalogue} />;
    return (
      <Card flush title={t('subjects.list_title', { count: list.found.length })}>
        {list.found.length === 0 ? (
          <EmptyState
            icon={PAGES.subjects.icon}
            title={t('subjects.empty')}
            action={!list.isNarrowed && addSubject}
          />
        ) : (
          <SubjectsTable
            subjects={list.paged}
            all={data.subjects}
            cellsOf={subject => ({
              teachers: <SubjectTeacherAvatars teachers={subject.assignedTeachers} />,
              groups: <SubjectGroupsBadge count={subject.groupsCount} />,
              status: <SubjectSwitch subject={subject} onSwitched={showSwitched} />,
              actions: <SubjectMenu subject={subject} onEdit={() => setEdited(subject)} onGone={reload} />,
            })}
          />
        )}
      </Card>
    );
  }

  return (
    <>
      <PageHeader
        icon={PAGES.subjects.icon}
        tone={PAGES.subjects.accent}
        title={t('subjects.page_title')}
        subtitle={t('subjects.page_subtitle')}
        actions={
          <>
            <Button icon={Archive} onClick={() => navigate('/subjects/archive')}>
              {t('subjects.archived_btn')}
            </Button>
            <Button icon={Upload} onClick={() => setImporting(true)}>
              {t('common.import')}
            </Button>
            {addSubject}
          </>
        }
      />
      <Filters>
        <SearchField {...list.search} placeholder={t('subjects.search_placeholder')} />
        {levelFilter}
        <FilterPills
          options={STATUSES}
          value={status}
          onChange={setStatus}
          labelOf={name => t(name === 'all' ? 'subjects.filter.all' : `subjects.status.${name}`)}
        />
      </Filters>
      {content()}
      <Pagination {...list.pager} />

      {edited && data && (
        <SubjectForm
          subject={edited === 'new' ? undefined : edited}
          grades={data.grades}
          teachers={data.teachers}
          onSaved={reload}
          onClose={() => setEdited(undefined)}
        />
      )}
      {importing && (
        <BulkImportDialog
          config={subjectsImportConfig}
          onImported={reload}
          onClose={() => setImporting(false)}
        />
      )}
    </>
  );
}
