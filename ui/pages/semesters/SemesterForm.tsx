import type { Semester } from '../../../db/schema/index.ts';
import type { SemesterInput } from '../../../host/handlers/semesters.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useForm } from '../../shell/data/form.ts';
import { DateInput, Field, FieldRow, FormDialog, Input } from '../../shell/kit/index.ts';

interface SemesterFormProps {
  semester?: Semester;
  onSaved: () => void;
  onClose: () => void;
}

const valuesOf = (semester?: Semester) =>
  ({
    name: semester?.name ?? '',
    startDate: semester?.startDate ?? '',
    endDate: semester?.endDate ?? '',
    status: semester?.status ?? 'active',
  }) satisfies SemesterInput;

export function SemesterForm({ semester, onSaved, onClose }: SemesterFormProps) {
  const t = useVerticalT();
  const form = useForm({
    initial: valuesOf(semester),
    stored: semester && (async () => valuesOf((await api.semesters.get(semester.id)) ?? semester)),
    rules: ({ name, startDate, endDate }) => ({
      name: !name.trim() && 'semesters.validation.name_required',
      endDate: endDate && endDate < startDate && 'semesters.validation.end_after_start',
    }),
    fieldRules: ({ startDate, endDate }) => ({
      startDate: !startDate && 'common.required',
      endDate: !endDate && 'common.required',
    }),
    together: [['startDate', 'endDate']],
    save: (record, changes) =>
      semester ? api.semesters.update(semester.id, changes) : api.semesters.create(record),
    done: semester ? 'semesters.toast.updated' : 'semesters.toast.created',
    failed: 'semesters.toast.save_failed',
    close: onClose,
    after: onSaved,
  });

  return (
    <FormDialog
      form={form}
      title={t(semester ? 'semesters.form.title_edit' : 'semesters.form.title_create')}
      description={t('semesters.form.subtitle')}
      submitOnEnter={false}
    >
      <Field label={t('semesters.form.name_label')} required>
        <Input {...form.bind('name')} autoFocus />
      </Field>
      <FieldRow>
        <Field label={t('semesters.form.start_date_label')} required error={form.errors.startDate}>
          <DateInput {...form.bind('startDate')} />
        </Field>
        <Field label={t('semesters.form.end_date_label')} required error={form.errors.endDate}>
          <DateInput {...form.bind('endDate')} />
        </Field>
      </FieldRow>
      <p className="hint">{t('semesters.form.dates_help')}</p>
    </FormDialog>
  );
}
