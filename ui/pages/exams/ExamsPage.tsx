import { Plus } from 'lucide-react';
import { useState } from 'react';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useList } from '../../shell/data/list.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { namesById } from '../../shell/display/tell-apart.ts';
import {
  Button,
  Card,
  FilterPills,
  Filters,
  PageHeader,
  Pagination,
  SearchField,
} from '../../shell/kit/index.ts';
import { EmptyList } from '../../shell/layout/EmptyList.tsx';
import { PAGES } from '../../shell/layout/navigation.ts';
import { Pending } from '../../shell/layout/Pending.tsx';
import { ExamsTable } from './ExamsTable.tsx';
import { examsApart } from './exam.ts';
import { NewExamDialog } from './NewExamDialog.tsx';

const FILTERS = ['all', 'draft', 'published', 'closed', 'archived'] as const;

/** Courses with the same name show their codes. */
async function loadExams() {
  const exams = await api.exams.list();
  const names = namesById(
    exams.flatMap(({ subjectId: id, subjectName: name, courseCode }) =>
      id && name ? { id, name, courseCode } : [],
    ),
  );
  return examsApart(exams.map(exam => ({ ...exam, subjectName: names.get(exam.subjectId ?? '') ?? null })));
}

export default function ExamsPage() {
  const t = useVerticalT();
  const [status, setStatus] = useState<(typeof FILTERS)[number]>('all');
  const [creating, setCreating] = useState(false);
  const exams = useOperation(loadExams, []);
  const list = useList(exams.data, {
    searchIn: exam => [exam.title, exam.titleAr, exam.slug],
    filter: exam => status === 'all' || exam.status === status,
    pageSize: 10,
  });

  const { icon, accent } = PAGES.exams;
  const newExam = (
    <Button variant="primary" icon={Plus} onClick={() => setCreating(true)}>
      {t('exams.new_exam')}
    </Button>
  );
  return (
    <>
      <PageHeader
        icon={icon}
        tone={accent}
        title={t('exams.title')}
        subtitle={t('exams.subtitle')}
        actions={newExam}
      />
      <Filters>
        <SearchField {...list.search} placeholder={t('exams.search_placeholder')} />
        <FilterPills
          options={FILTERS}
          value={status}
          onChange={setStatus}
          labelOf={filter => t(filter === 'all' ? 'exams.filter.all' : `exams.status.${filter}`)}
        />
      </Filters>
      {!exams.data && <Pending operation={exams} />}
      {exams.data && list.found.length === 0 && (
        <Card>
          <EmptyList
            list={list}
            icon={icon}
            title={t('exams.empty.title')}
            description={t('exams.empty.body')}
            action={newExam}
          />
        </Card>
      )}
      {list.found.length > 0 && <ExamsTable exams={list.paged} onChanged={exams.reload} />}
      <Pagination {...list.pager} />
      {creating && <NewExamDialog onClose={() => setCreating(false)} />}
    </>
  );
}
