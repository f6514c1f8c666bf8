import type { Teacher } from '../../../db/schema/index.ts';
import type { DashboardAccess } from '../../../host/lib/identity/teacher-access.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { useAuthz } from '../../shell/contexts/session.tsx';
import { useVertical } from '../../shell/contexts/vertical.ts';
import { api } from '../../shell/data/api.ts';
import { type FormState, useForm } from '../../shell/data/form.ts';
import { Caveat, emailSlip, Field, FormDialog, Input, NumberInput, Select } from '../../shell/kit/index.ts';
import { INVITATION_LOCALE, tellAccess } from './invitations.ts';
import { PhotoField, uploadPhoto } from './PhotoField.tsx';
import { TeacherFields } from './TeacherFields.tsx';
import { changedPay, recordOf, type TeacherValues, validateTeacherForm, valuesOf } from './teacher-values.ts';
import { useArchiveQuestion } from './useArchiveQuestion.tsx';

interface TeacherFormDialogProps {
  teacher?: Teacher;
  onSaved: () => void;
  onClose: () => void;
}

export function TeacherFormDialog({ teacher, onSaved, onClose }: TeacherFormDialogProps) {
  const t = useVerticalT();
  const { isAcademic } = useVertical();
  const { seesPay } = useAuthz();
  const confirmArchive = useArchiveQuestion();
  const form = useForm({
    initial: valuesOf(teacher),
    stored: teacher && (async () => valuesOf((await api.teachers.get(teacher.id)) ?? teacher)),
    rules: values => validateTeacherForm(values, teacher),
    checkedIfChanged: teacher && ['phone'],
    record: recordOf,
    together: [['commission', 'commissionType']],
    async save(record, changes) {
      if (teacher && changes.active === false && !(await confirmArchive(teacher))) return false;
      return saveTeacher(teacher, record, changes);
    },
    done: ({ email }) => ({
      key: teacher ? 'teachers.toast.updated' : 'teachers.toast.created',
      more: emailSlip(email, teacher?.email),
    }),
    failed: 'teachers.toast.save_failed',
    close: onClose,
    after({ id, dashboardAccess: access }, { photo }) {
      tellAccess(access, t);
      onSaved();
      if (photo) uploadPhoto(id, photo, t, onSaved);
    },
  });

  return (
    <FormDialog
      form={form}
      size="xl"
      title={t(teacher ? 'teachers.form.title_edit' : 'teachers.form.title_create')}
      description={t('teachers.form.subtitle')}
      submitLabel={t(teacher ? 'common.update' : 'common.save')}
    >
      <TeacherFields
        teacher={teacher}
        form={form}
        photo={<PhotoField {...form.bind('photo')} storedPath={teacher?.imagePath} texts={PHOTO_TEXTS} />}
        academicTitle={
          isAcademic && (
            <Field label={t('teachers.form.academic_title')} hint={t('teachers.form.academic_title_help')}>
              <Input
                {...form.bind('academicTitle')}
                placeholder={t('teachers.form.academic_title_placeholder')}
              />
            </Field>
          )
        }
        commission={seesPay && <CommissionFields form={form} />}
      />
    </FormDialog>
  );
}

const PHOTO_TEXTS = {
  caption: 'teachers.form.image_placeholder',
  subcaption: 'teachers.form.preview_caption',
  button: 'common.upload_image',
} as const;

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
  const changed = changedPay(form);
  const caveat = <Caveat>{t('teachers.form.commission_changed')}</Caveat>;
  return (
    <>
      <Field
        label={t('teachers.form.commission_type')}
        hint={
          <>
            {t(`teachers.form.commission_type_${type}_hint`)} {changed === 'commissionType' && caveat}
          </>
        }
      >
        <Select {...form.bind('commissionType')} options={options} />
      </Field>
      {type !== 'none' && (
        <Field
          label={t(`teachers.form.commission_${type}`)}
          hint={
            changed === 'commission'
              ? caveat
              : type === 'percent' && t('teachers.form.commission_percent_hint')
          }
        >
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
