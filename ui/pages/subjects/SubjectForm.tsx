/*
 * Shows the dialog that creates a subject or edits an existing one; whether `subject` is given
 * decides titles, toasts and the API call. valuesOf turns a stored subject into plain field
 * values, which useForm takes as the starting state and, when editing, also by fetching the
 * subject again. Fields are bound by name to that form. On saving, the record step tidies the
 * values before they go to the API, then onSaved and onClose tell the page.
 */
import { textOrNull } from '../../../common/input.ts';
import type { Grade, Teacher } from '../../../db/schema/index.ts';
import type { SubjectWithRelations } from '../../../host/handlers/subjects.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { useVertical } from '../../shell/contexts/vertical.ts';
import { api } from '../../shell/data/api.ts';
import { useForm } from '../../shell/data/form.ts';
import { Field, FieldRow, FormDialog, Input, SearchSelect, Select } from '../../shell/kit/index.ts';
import { TeacherChoice } from './TeacherChoice.tsx';
import { levelOptions } from './useSubjectList.tsx';

const SAMPLE_CODE = 'MATH101';
const STATUSES = ['active', 'inactive'] as const;

interface SubjectFormProps {
  subject?: SubjectWithRelations;
  grades: Grade[];
  teachers: Teacher[];
  onSaved: () => void;
  onClose: () => void;
}

/**
 * Null or absent fields become '' so that inputs stay controlled; a new subject begins as 'active'
 * with no teachers. Teachers are held twice: as ids, which are edited, and as objects, which
 * supply names for display.
 */
const valuesOf = (subject?: SubjectWithRelations) => ({
  name: subject?.name ?? '',
  level: subject?.level ?? '',
  courseCode: subject?.courseCode ?? '',
  status: subject?.status ?? 'active',
  teacherIds: subject?.assignedTeachers.map(({ id }) => id) ?? [],
  /** Only shown. */
  assigned: subject?.assignedTeachers,
});

export function SubjectForm({ subject, grades, teachers, onSaved, onClose }: SubjectFormProps) {
  const t = useVerticalT();
  const { isAcademic } = useVertical();
  const form = useForm({
    initial: valuesOf(subject),
    stored: subject && (async () => valuesOf((await api.subjects.get(subject.id)) ?? subject)),
    // A name of blanks trims to '', so the rule yields the message key; for 'Algebra' it yields
    // false, meaning no error.
    rules: ({ name }) => ({ name: !name.trim() && 'subjects.validation.name_required' }),
    // `assigned` is left out because it is display data. ' Algebra ' with level '' becomes name
    // 'Algebra' and level null.
    record: ({ assigned, ...values }) => ({
      ...values,
      name: values.name.trim(),
      level: values.level || null,
      courseCode: textOrNull(values.courseCode),
    }),
    // An update passes the teacher ids as an argument of their own, whereas create takes them
    // inside the record.
    save: (record, { teacherIds, ...changes }) =>
      subject ? api.subjects.update(subject.id, changes, teacherIds) : api.subjects.create(record),
    done: subject ? 'subjects.toast.updated' : 'subjects.toast.created',
    failed: 'subjects.toast.save_failed',
    close: onClose,
    after: onSaved,
  });

  // Passing form.base as if it were a subject keeps its level selectable even if no grade has that
  // name now.
  const levels = levelOptions(grades, [form.base]);
  const noLevel = t(grades.length > 0 ? 'subjects.form.select_grade' : 'subjects.form.no_grades');
  const nameField = (
    <Field label={t('subjects.form.name_label')} required>
      <Input {...form.bind('name')} autoFocus />
    </Field>
  );
  return (
    <FormDialog
      form={form}
      size="lg"
      title={t(subject ? 'subjects.form.title_edit' : 'subjects.form.title_create')}
      description={t('subjects.form.subtitle')}
      submitLabel={t(subject ? 'common.update' : 'common.save')}
    >
      {isAcademic ? (
        <FieldRow>
          {nameField}
          <Field label={t('subjects.form.course_code')}>
            <Input {...form.bind('courseCode')} code placeholder={SAMPLE_CODE} />
          </Field>
        </FieldRow>
      ) : (
        nameField
      )}
      <FieldRow>
        <Field label={t('subjects.form.grade_label')}>
          <SearchSelect
            {...form.bind('level')}
            options={[{ value: '', label: noLevel }, ...levels]}
            placeholder={noLevel}
            disabled={levels.length === 0}
          />
        </Field>
        <Field label={t('subjects.form.status_label')}>
          <Select
            {...form.bind('status')}
            options={STATUSES.map(value => ({ value, label: t(`subjects.status.${value}`) }))}
          />
        </Field>
      </FieldRow>
      <TeacherChoice {...form.bind('teacherIds')} teachers={teachers} assigned={form.values.assigned} />
    </FormDialog>
  );
}
