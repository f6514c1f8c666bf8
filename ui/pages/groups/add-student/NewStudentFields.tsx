import { textOrNull } from '../../../../common/input.ts';
import type { Gender } from '../../../../db/schema/index.ts';
import type { StudentInput } from '../../../../host/handlers/students.ts';
import { useLanguage } from '../../../shell/contexts/language.tsx';
import type { FormState } from '../../../shell/data/form.ts';
import { EmailInput, Field, FieldRow, Input, SearchSelect, Textarea } from '../../../shell/kit/index.ts';
import { GenderField } from '../../known-students/index.ts';

export const NO_STUDENT = {
  fullName: '',
  phone: '',
  parentPhone: '',
  email: '',
  grade: '',
  gender: '' as Gender | '',
  notes: '',
  parentNotes: '',
};

export function toStudentInput({ fullName, gender, ...texts }: typeof NO_STUDENT): StudentInput {
  const optional = Object.entries(texts).map(([name, text]) => [name, textOrNull(text)]);
  return { fullName: fullName.trim(), gender: gender || null, ...Object.fromEntries(optional) };
}

interface NewStudentFieldsProps {
  fields: Pick<FormState<typeof NO_STUDENT>, 'bind'>;
  /** Undefined while loading. */
  grades?: string[];
}

export function NewStudentFields({ fields: { bind }, grades }: NewStudentFieldsProps) {
  const { t } = useLanguage();
  return (
    <>
      <FieldRow>
        <Field label={t('groups.add_student.full_name_label')} required>
          <Input {...bind('fullName')} enterKeyHint="next" autoFocus />
        </Field>
        <Field label={t('groups.add_student.student_phone_label')}>
          <Input {...bind('phone')} enterKeyHint="next" type="tel" />
        </Field>
        <Field label={t('groups.add_student.parent_phone_label')}>
          <Input {...bind('parentPhone')} type="tel" />
        </Field>
        <Field label={t('groups.add_student.parent_email_label')}>
          <EmailInput {...bind('email')} placeholder="parent@example.com" />
        </Field>
        <Field label={t('groups.add_student.grade_label')}>
          <SearchSelect
            {...bind('grade')}
            pending={!grades && t('common.loading')}
            options={[
              { value: '', label: t('groups.add_student.select_grade') },
              ...(grades ?? []).map(name => ({ value: name, label: name })),
            ]}
          />
        </Field>
        <GenderField {...bind('gender')} optional />
        <Field label={t('groups.add_student.notes_label')} hint={t('groups.add_student.notes_help')}>
          <Textarea {...bind('notes')} rows={2} placeholder={t('groups.add_student.notes_placeholder')} />
        </Field>
        <Field
          label={t('groups.add_student.parent_notes_label')}
          hint={t('groups.add_student.parent_notes_help')}
        >
          <Textarea
            {...bind('parentNotes')}
            rows={2}
            placeholder={t('groups.add_student.parent_notes_placeholder')}
          />
        </Field>
      </FieldRow>
      <p className="hint">{t('groups.add_student.create_help')}</p>
    </>
  );
}
