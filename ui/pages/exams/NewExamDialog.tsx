import { useNavigate } from 'react-router-dom';
import { addDays, today } from '../../../common/day.ts';
import type { ExamInput } from '../../../host/lib/exams/record.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useForm } from '../../shell/data/form.ts';
import { FormDialog } from '../../shell/kit/index.ts';
import { ExamFields, type ExamValues, examRules, toExamInput } from './ExamFields.tsx';

const defaultExamWindow = () => ({ openAt: `${today()}T09:00`, closeAt: `${addDays(today(), 14)}T21:00` });

export function NewExamDialog({ onClose }: { onClose: () => void }) {
  const { t } = useLanguage();
  const navigate = useNavigate();
  const initial: ExamValues = {
    title: '',
    titleAr: '',
    examType: 'monthly',
    durationMinutes: 60,
    subjectId: '',
    groupId: '',
    ...defaultExamWindow(),
  } satisfies ExamInput;
  const form = useForm({
    initial,
    rules: examRules,
    save: values => api.exams.create(toExamInput(values)),
    done: 'exams.toast.created',
    close: onClose,
    after: ({ id }) => navigate(`/exams/${id}`),
  });
  return (
    <FormDialog
      form={form}
      size="lg"
      title={t('exams.create_title')}
      description={t('exams.create_subtitle')}
      submitLabel={t('exams.form.create_btn')}
    >
      <ExamFields form={form} />
    </FormDialog>
  );
}
