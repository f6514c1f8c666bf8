import type { Exam } from '../../../db/schema/index.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { type FormPart, fieldsOver } from '../../shell/data/form.ts';
import { orderBy } from '../../shell/data/list.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { endedLast, optionOf } from '../../shell/data/options.ts';
import { formatInstant } from '../../shell/display/instants.ts';
import {
  DateTimeInput,
  Field,
  FieldRow,
  Input,
  NumberInput,
  SearchSelect,
  Select,
} from '../../shell/kit/index.ts';
import { hasClosed, type ListedExam } from './exam.ts';

const EXAM_TYPES = ['monthly', 'review', 'quiz', 'final'] as const;

/** The fields that a new exam and the settings of a stored one have in common. */
export interface ExamValues {
  title: string;
  titleAr: string;
  examType: Exam['examType'];
  durationMinutes: number | null;
  subjectId: string;
  groupId: string;
  openAt: string;
  closeAt: string;
}

export const toLocalMinute = (at: Date) => formatInstant(at, 'yyyy-MM-dd HH:mm').replace(' ', 'T');

export const toExamInput = <V extends ExamValues>(values: V) => ({
  ...values,
  durationMinutes: values.durationMinutes || 60,
  openAt: new Date(values.openAt).toISOString(),
  closeAt: new Date(values.closeAt).toISOString(),
});

export const examRules = ({ title, titleAr, openAt, closeAt }: ExamValues, exam?: ListedExam) => ({
  title: !title.trim() && !titleAr.trim() && ('exams.validation.title_required' as const),
  openAt: !openAt && ('exams.validation.dates_required' as const),
  closeAt:
    (!closeAt && ('exams.validation.dates_required' as const)) ||
    (closeAt <= openAt && ('exams.validation.close_after_open' as const)) ||
    (exam && closeAt !== toLocalMinute(exam.closeAt) && closingFault(exam, new Date(closeAt))),
});

/** Whoever sets a later closing time believes that the exam is open until then. */
function closingFault({ status }: ListedExam, closeAt: Date) {
  const isOver = hasClosed({ closeAt });
  if (status === 'published') return isOver && ('exams.validation.closing_passed' as const);
  return status !== 'draft' && !isOver && ('exams.validation.stays_closed' as const);
}

interface ExamFieldsProps {
  form: FormPart<ExamValues>;
  /** The stored exam: its subject and group are offered even if they are archived. */
  exam?: ListedExam;
}

export function ExamFields({ form, exam }: ExamFieldsProps) {
  const t = useVerticalT();
  const { bind, values, set } = fieldsOver(form.values, form.set, form);
  const { subjectId } = values;
  const subjects = useOperation(api.subjects.list, []);
  const groups = useOperation(
    () => (subjectId ? api.groups.list({ subjectId, asShown: true }) : undefined),
    [subjectId],
    { silent: true },
  );
  const isPublished = exam?.status === 'published';
  const ownGroupId = subjectId === (exam?.subjectId ?? '') ? exam?.groupId : null;

  return (
    <>
      <FieldRow>
        <Field label={t('exams.form.title')} hint={t('exams.form.title_either_hint')}>
          <Input {...bind('title')} dir="auto" placeholder={t('exams.form.title_placeholder')} />
        </Field>
        <Field label={t('exams.form.title_ar')}>
          <Input {...bind('titleAr')} dir="rtl" />
        </Field>
      </FieldRow>
      <FieldRow>
        <Field label={t('exams.form.type')}>
          <Select
            {...bind('examType')}
            options={EXAM_TYPES.map(value => ({ value, label: t(`exams.type.${value}`) }))}
          />
        </Field>
        <Field label={t('exams.form.duration_minutes')}>
          <NumberInput {...bind('durationMinutes')} unit="minutes" held min={1} empty={60} />
        </Field>
      </FieldRow>
      <FieldRow>
        <Field label={t('exams.form.subject')}>
          <SearchSelect
            value={subjectId}
            onChange={id => id !== subjectId && set({ subjectId: id, groupId: '' })}
            options={toOptions(
              t('exams.form.subject_any'),
              subjects.data,
              exam?.subjectId,
              exam?.subjectName,
            )}
            pending={subjects.loading && t('common.loading')}
          />
        </Field>
        <Field label={t('exams.form.group')}>
          <SearchSelect
            {...bind('groupId')}
            pending={groups.loading && t('common.loading')}
            disabled={!subjectId && !subjects.loading}
            options={toOptions(
              t('exams.form.group_any'),
              groups.data && endedLast(groups.data.toSorted(orderBy(({ name }) => name)), t),
              ownGroupId,
              exam?.groupName,
            )}
          />
        </Field>
      </FieldRow>
      <FieldRow>
        <Field label={t('exams.form.open_at')}>
          <DateTimeInput
            {...bind('openAt')}
            suggested={isPublished ? undefined : '09:00'}
            defaultTime="09:00"
          />
        </Field>
        <Field label={t('exams.form.close_at')}>
          <DateTimeInput
            {...bind('closeAt')}
            start={values.openAt}
            isExtended={isPublished}
            defaultTime="21:00"
          />
        </Field>
      </FieldRow>
    </>
  );
}

function toOptions(
  any: string,
  records: (Parameters<typeof optionOf>[0] & { teacher?: { name: string } | null })[] = [],
  ownId?: string | null,
  ownName?: string | null,
) {
  const missing =
    ownId && !records.some(({ id }) => id === ownId) ? [{ id: ownId, name: ownName ?? '—' }] : [];
  const all: typeof records = [{ id: '', name: any }, ...missing, ...records];
  return all.map(record => ({ ...optionOf(record), hint: record.teacher?.name }));
}
