import { Archive, Check, Copy, Link2, Lock, Pencil, Send, Trash2 } from 'lucide-react';
import { useNavigate } from 'react-router-dom';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useDelete } from '../../shell/data/delete.ts';
import { useAction } from '../../shell/data/operations.ts';
import { formatInstant } from '../../shell/display/instants.ts';
import { Ltr, Menu, MenuItem, Table, useCopy } from '../../shell/kit/index.ts';
import { GroupName } from '../branches/index.ts';
import { ExamStatusBadge } from './badges.tsx';
import { examLink, type ListedExam, type NamedExam } from './exam.ts';
import { useEnding, usePublishing } from './status.ts';

const COLUMNS = {
  title: { kind: 'name', className: 'py-2' },
  type: { kind: 'text', width: 132 },
  scope: 'text',
  window: 'time',
  questions: 'number',
  attempts: 'number',
  status: 'status',
  actions: 'menu',
} as const;

export function ExamsTable({ exams, onChanged }: { exams: NamedExam[]; onChanged: () => void }) {
  const t = useVerticalT();
  const navigate = useNavigate();
  return (
    <Table
      columns={COLUMNS}
      headOf={column => column !== 'actions' && t(`exams.col.${column}`)}
      rows={exams}
      onRowClick={({ id }) => navigate(`/exams/${id}`)}
      cellsOf={exam => ({
        title: <ExamName exam={exam} />,
        type: t(`exams.type.${exam.examType}`),
        scope: <ExamScope exam={exam} />,
        window: (
          <>
            <Ltr>{formatInstant(exam.openAt, 'yyyy-MM-dd HH:mm')}</Ltr>
            <br />
            <Ltr>{formatInstant(exam.closeAt, 'yyyy-MM-dd HH:mm')}</Ltr>
          </>
        ),
        questions: exam.questionCount,
        attempts: exam.attemptCount,
        status: <ExamStatusBadge status={exam.status} />,
        actions: <ExamMenu exam={exam} onChanged={onChanged} />,
      })}
    />
  );
}

const ExamName = ({ exam }: { exam: NamedExam }) => (
  <>
    <p className="lines" dir="auto">
      {exam.name}
    </p>
    {exam.title && exam.titleAr && (
      <p className="lines font-normal text-ink-2" dir="auto">
        {exam.titleAr}
      </p>
    )}
    <bdi dir="ltr" className="code font-normal text-ink-3 text-xs">
      {exam.slug}
    </bdi>
  </>
);

function ExamScope({ exam }: { exam: ListedExam }) {
  const t = useVerticalT();
  return (
    <>
      {exam.subjectName && (
        <p className="lines" dir="auto">
          {exam.subjectName}
        </p>
      )}
      {exam.groupName ? (
        <GroupName name={exam.groupName} branch={exam.branchName} className="text-sm" />
      ) : (
        exam.subjectName && <p className="text-ink-3 text-sm">{t('exams.col.all_groups')}</p>
      )}
    </>
  );
}

function ExamMenu({ exam, onChanged: after }: { exam: NamedExam; onChanged: () => void }) {
  const t = useVerticalT();
  const navigate = useNavigate();
  const { id, status } = exam;
  const { copied, copy } = useCopy({ copiedToast: t('exams.toast.link_copied') });
  const publish = usePublishing(after);
  const close = useEnding('close', after);
  const archive = useEnding('archive', after);
  const duplicate = useAction(() => api.exams.duplicate(id), {
    done: 'exams.toast.duplicated',
    after: made => navigate(`/exams/${made.id}`),
  });
  const remove = useDelete({
    remove: (row: NamedExam) => api.exams.delete(row.id),
    question: row => ({
      title: t('exams.delete_title'),
      body: t('exams.delete_body', { name: row.name }),
    }),
    staysOnFailure: true,
    done: 'exams.toast.deleted',
    after,
  });
  return (
    <Menu>
      <MenuItem icon={Pencil} onSelect={() => navigate(`/exams/${id}`)}>
        {t('exams.actions.edit')}
      </MenuItem>
      <MenuItem icon={copied ? Check : Link2} onSelect={() => copy(examLink(exam))}>
        {t(copied ? 'common.copied' : 'exams.actions.copy_link')}
      </MenuItem>
      {status === 'draft' && (
        <MenuItem icon={Send} onSelect={() => publish(exam)}>
          {t('exams.actions.publish')}
        </MenuItem>
      )}
      {status === 'published' && (
        <MenuItem icon={Lock} onSelect={() => close(exam)}>
          {t('exams.actions.close')}
        </MenuItem>
      )}
      <MenuItem icon={Copy} onSelect={() => duplicate()}>
        {t('exams.actions.duplicate')}
      </MenuItem>
      {status !== 'archived' && (
        <MenuItem icon={Archive} onSelect={() => archive(exam)}>
          {t('exams.actions.archive')}
        </MenuItem>
      )}
      <MenuItem icon={Trash2} danger onSelect={() => remove(exam)}>
        {t('exams.actions.delete')}
      </MenuItem>
    </Menu>
  );
}
