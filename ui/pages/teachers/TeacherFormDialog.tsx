import type { Teacher } from '../../../db/schema/index.ts';
import type { DashboardAccess } from '../../../host/lib/identity/teacher-access.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { useAuthz } from '../../shell/contexts/session.tsx';
import { useVertical } from '../../shell/contexts/vertical.ts';
import { api } from '../../shell/data/api.ts';
import { type FormState, useForm } from '../../shell/data/form.ts';
import {
  Field,
  FieldRow,
  FormDialog,
  Input,
  NumberInput,
  PhoneInput,
  Select,
} from '../../shell/kit/index.ts';
import { ChangedTerms } from '../commissions/index.ts';
import { INVITATION_LOCALE, tellAccess } from './invitations.ts';
import { PhotoField, uploadPhoto } from './PhotoField.tsx';
import { recordOf, type TeacherValues, validateTeacherForm, valuesOf } from './teacher-values.ts';

interface TeacherFormDialogProps {
  teacher?: Teacher;
  onSaved: () => void;
  onClose: () => void;
}

export function TeacherFormDialog({ teacher, onSaved, onClose }: TeacherFormDialogProps) {
  const t = useVerticalT();
  const { isAcademic } = useVertical();
  const { seesPay } = useAuthz();
  const form = useForm({
    initial: valuesOf(teacher),
    rules: values => validateTeacherForm(values, !teacher),
    record: recordOf,
    together: [['commission', 'commissionType']],
    save: (record, changes) => saveTeacher(teacher, record, changes),
    done: teacher ? 'teachers.toast.updated' : 'teachers.toast.created',
    failed: 'teachers.toast.save_failed',
    close: onClose,
    after({ id, dashboardAccess: access }, { photo }) {
      tellAccess(access, t);
      onSaved();
      if (photo) uploadPhoto(id, photo, t, onSaved);
    },
  });

  const optionsOf = (values: typeof GENDERS | typeof STATUSES) =>
    values.map(value => ({ value, label: t(`teachers.form.${value}`) }));

  return (
    <FormDialog
      form={form}
      size="xl"
      title={t(teacher ? 'teachers.form.title_edit' : 'teachers.form.title_create')}
      description={t('teachers.form.subtitle')}
      submitLabel={t(teacher ? 'common.update' : 'common.save')}
    >
      <div className="flex flex-wrap items-start gap-6">
        <div className="flex min-w-72 flex-1 flex-col gap-4">
          <FieldRow>
            <Field label={t('teachers.form.full_name')} required>
              <Input {...form.bind('name')} autoFocus />
            </Field>
            <Field label={t('teachers.form.specialty')} required={!teacher}>
              <Input {...form.bind('specialization')} />
            </Field>
            <Field label={t('teachers.form.email')} required={!teacher}>
              <Input {...form.bind('email')} type="email" />
            </Field>
            <Field label={t('teachers.form.phone')} required={!teacher}>
              <PhoneInput {...form.bind('phone')} />
            </Field>
            <Field label={t('teachers.form.title_field')}>
              <Select {...form.bind('title')} options={TITLES} placeholder={form.values.title} />
            </Field>
            {isAcademic && (
              <Field label={t('teachers.form.academic_title')} hint={t('teachers.form.academic_title_help')}>
                <Input
                  {...form.bind('academicTitle')}
                  placeholder={t('teachers.form.academic_title_placeholder')}
                />
              </Field>
            )}
            <Field label={t('teachers.form.gender')} required>
              <Select {...form.bind('gender')} options={optionsOf(GENDERS)} />
            </Field>
            {seesPay && <CommissionFields form={form} />}
            <Field label={t('teachers.form.status')} required>
              <Select
                value={form.values.active ? 'active' : 'inactive'}
                onChange={status => form.set({ active: status === 'active' })}
                options={optionsOf(STATUSES)}
              />
            </Field>
          </FieldRow>
          {teacher && (
            <ChangedTerms
              teacher={teacher}
              terms={{ type: form.values.commissionType, value: form.values.commission ?? 0 }}
            />
          )}
        </div>
        {/* Shown first, but last in the document, so that the dialog opens with the focus on the name. */}
        <div className="order-first">
          <PhotoField {...form.bind('photo')} storedPath={teacher?.imagePath} />
        </div>
      </div>
    </FormDialog>
  );
}

const TITLES = ['Dr.', 'Prof.', 'Mr.', 'Ms.'].map(title => ({
  value: title,
  label: <bdi dir="ltr">{title}</bdi>,
}));
const GENDERS = ['male', 'female'] as const;
const STATUSES = ['active', 'inactive'] as const;

type TeacherRecord = ReturnType<typeof recordOf>;

function saveTeacher(
  teacher: Teacher | undefined,
  record: TeacherRecord,
  changes: Partial<TeacherRecord>,
): Promise<Teacher & { dashboardAccess?: DashboardAccess }> {
  const saving = teacher
    ? api.teachers.update(teacher.id, changes)
    : api.teachers.create({ ...record, locale: INVITATION_LOCALE });
  return saving.catch(error => {
    console.error('SAVE_TEACHER_ERROR', error);
    throw error;
  });
}

/** The name of each type in the text keys. */
const COMMISSION_TYPES = { none: 'none', percent: 'percent', fixed_per_lesson: 'fixed' } as const;

function CommissionFields({ form }: { form: FormState<TeacherValues> }) {
  const t = useVerticalT();
  const type = COMMISSION_TYPES[form.values.commissionType];
  const options = Object.entries(COMMISSION_TYPES).map(([value, name]) => ({
    value,
    label: t(`teachers.form.commission_type_${name}`),
  }));
  return (
    <>
      <Field
        label={t('teachers.form.commission_type')}
        hint={t(`teachers.form.commission_type_${type}_hint`)}
      >
        <Select {...form.bind('commissionType')} options={options} />
      </Field>
      {type !== 'none' && (
        <Field label={t(`teachers.form.commission_${type}`)}>
          {/* No `min` or `max`: `validateTeacherForm` checks the range. */}
          <NumberInput
            {...form.bind('commission')}
            unit={type === 'fixed' ? 'egp' : 'percent'}
            empty={0}
            decimals={2}
          />
        </Field>
      )}
    </>
  );
}
