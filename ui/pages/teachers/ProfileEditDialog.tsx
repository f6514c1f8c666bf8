import type { Teacher } from '../../../db/schema/index.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { useAuthz } from '../../shell/contexts/session.tsx';
import { api } from '../../shell/data/api.ts';
import { useForm } from '../../shell/data/form.ts';
import { Caveat, emailSlip, Field, FormDialog, NumberInput } from '../../shell/kit/index.ts';
import { PhotoField, uploadPhoto } from './PhotoField.tsx';
import { TeacherFields } from './TeacherFields.tsx';
import { changedPay, recordOf, type TeacherValues, validateTeacherForm, valuesOf } from './teacher-values.ts';
import { useArchiveQuestion } from './useArchiveQuestion.tsx';

const PHOTO_TEXTS = {
  caption: 'teachers.profile.preview_caption',
  subcaption: 'teachers.profile.preview_subcaption',
  button: 'teachers.profile.upload_image',
} as const;

interface ProfileEditDialogProps {
  teacher: Teacher;
  onSaved: () => void;
  onClose: () => void;
}

const isPerLesson = ({ commissionType }: TeacherValues) => commissionType === 'fixed_per_lesson';

/** The short form: without the commission type and the academic title. */
export function ProfileEditDialog({ teacher, onSaved, onClose }: ProfileEditDialogProps) {
  const t = useVerticalT();
  const { seesPay } = useAuthz();
  const confirmArchive = useArchiveQuestion();
  const form = useForm({
    initial: valuesOf(teacher),
    stored: async () => valuesOf((await api.teachers.get(teacher.id)) ?? teacher),
    rules: values =>
      validateTeacherForm(isPerLesson(values) ? values : { ...values, commissionType: 'percent' }, teacher),
    checkedIfChanged: ['phone'],
    record: recordOf,
    together: [['commission', 'commissionType']],
    async save(_, changes) {
      if (changes.active === false && !(await confirmArchive(teacher))) return false;
      return api.teachers.update(teacher.id, changes).catch(error => {
        console.error('TEACHER_EDIT_ERROR', error);
        throw error;
      });
    },
    done: ({ email }) => ({ key: 'teachers.toast.updated', more: emailSlip(email, teacher.email) }),
    failed: 'teachers.profile.update_failed',
    close: onClose,
    after(_, { photo }) {
      onSaved();
      if (photo) uploadPhoto(teacher.id, photo, t, onSaved);
    },
  });

  const perLesson = isPerLesson(form.values);
  return (
    <FormDialog
      form={form}
      size="xl"
      title={t('teachers.profile.edit_dialog_title')}
      description={t('teachers.profile.edit_dialog_description')}
      submitLabel={t('common.update')}
    >
      <TeacherFields
        teacher={teacher}
        form={form}
        photo={<PhotoField {...form.bind('photo')} storedPath={teacher.imagePath} texts={PHOTO_TEXTS} />}
        commission={
          seesPay && (
            <Field
              label={t(perLesson ? 'teachers.form.commission_fixed' : 'teachers.form.commission')}
              hint={
                changedPay(form) ? (
                  <Caveat>{t('teachers.form.commission_changed')}</Caveat>
                ) : (
                  form.values.commissionType === 'none' && t('teachers.form.commission_unused')
                )
              }
            >
              <NumberInput
                {...form.bind('commission')}
                unit={perLesson ? 'egp' : 'percent'}
                empty={0}
                decimals={2}
              />
            </Field>
          )
        }
      />
    </FormDialog>
  );
}
