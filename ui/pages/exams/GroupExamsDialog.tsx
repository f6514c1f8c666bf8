import { ListChecks, Users } from 'lucide-react';
import { Link } from 'react-router-dom';
import { useLanguage, useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { inLanguage } from '../../shell/display/bilingual.ts';
import { formatInstant } from '../../shell/display/instants.ts';
import {
  Button,
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  EmptyState,
  Ltr,
  StatusBadge,
} from '../../shell/kit/index.ts';
import { Pending } from '../../shell/layout/Pending.tsx';
import { ExamStatusBadge } from './badges.tsx';
import { round1 } from './exam.ts';

interface GroupExamsDialogProps {
  group: { id: string; name: string };
  onClose: () => void;
}

export function GroupExamsDialog({ group, onClose }: GroupExamsDialogProps) {
  const t = useVerticalT();
  const { language } = useLanguage();
  const exams = useOperation(() => api.exams.listForGroup(group.id), [group.id]);
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent style={{ maxWidth: '40rem' }}>
        <DialogHeader>
          <DialogTitle className="flex items-center gap-2">
            <ListChecks />
            {t('groups.exams_dialog.title')}
          </DialogTitle>
          <DialogDescription>{t('groups.exams_dialog.subtitle', { name: group.name })}</DialogDescription>
        </DialogHeader>
        <DialogBody className="gap-2">
          {!exams.data && <Pending operation={exams} />}
          {exams.data?.length === 0 && (
            <EmptyState
              icon={ListChecks}
              title={t('groups.exams_dialog.empty_title')}
              description={t('groups.exams_dialog.empty_body')}
            />
          )}
          {exams.data?.map(exam => (
            <Link
              key={exam.id}
              to={`/exams/${exam.id}`}
              onClick={onClose}
              className="grid gap-1 rounded-lg border border-line p-3 hover:bg-hover"
            >
              <p className="flex flex-wrap items-center gap-2 text-ink-2 text-sm">
                <ExamStatusBadge status={exam.status} />
                {t(`exams.type.${exam.examType}`)}
                {exam.isSubjectWide && <StatusBadge icon={Users}>{t('exams.col.all_groups')}</StatusBadge>}
              </p>
              <p className="font-medium">
                <bdi>{inLanguage(language, exam.title, exam.titleAr) || exam.slug}</bdi>
              </p>
              <p className="text-ink-3 text-sm">
                <Ltr>{formatInstant(exam.openAt, 'yyyy-MM-dd HH:mm')}</Ltr> ·{' '}
                {t('groups.exams_dialog.attempts_n', { n: exam.attempts })}
                {exam.avgScore !== null &&
                  ` · ${t('groups.exams_dialog.avg_score', { avg: round1(exam.avgScore), total: round1(exam.avgTotal ?? 0) })}`}
              </p>
            </Link>
          ))}
        </DialogBody>
        <DialogFooter>
          <Button onClick={onClose}>{t('common.close')}</Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}
