import type { Student } from '../../../db/schema/index.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { useVertical } from '../../shell/contexts/vertical.ts';
import { api } from '../../shell/data/api.ts';
import { useCenterSettings } from '../../shell/data/centre-settings.ts';
import { useForm } from '../../shell/data/form.ts';
import { useOperation } from '../../shell/data/operations.ts';
import {
  EmailInput,
  emailSlip,
  Field,
  FieldRow,
  FormDialog,
  Input,
  PhoneInput,
  SearchSelect,
  type SelectProps,
  Textarea,
} from '../../shell/kit/index.ts';
import { BranchField, useInitialBranch } from '../branches/index.ts';
import { DuplicatePanel, GenderField, studentFaults, useDuplicates } from '../known-students/index.ts';
import { recordOf, type StudentRecord, valuesOf } from './student-values.ts';

interface StudentFormDialogProps {
  student?: Student;
  /** Gets the saved student, or an existing one that was chosen instead of adding a duplicate. */
  onSaved: (student: Student) => void;
  onClose: () => void;
}

export function StudentFormDialog({ student, onSaved, onClose }: StudentFormDialogProps) {
  const { t } = useLanguage();
  const { isAcademic } = useVertical();
  const branchId = useInitialBranch();
  const { settings } = useCenterSettings();
  const duplicates = useDuplicates();
  const isWarning = duplicates.matches.length > 0;

  async function save(record: StudentRecord, changes: Partial<StudentRecord>) {
    const { faculty, academicYear } = record;
    if (student) {
      const hidden = isAcademic ? {} : { faculty, academicYear };
      return api.students.update(student.id, { ...changes, ...hidden });
    }
    return !(await duplicates.find(record)) && api.students.create(record);
  }

  const form = useForm({
    initial: valuesOf(student ?? { branchId }),
    stored: student && (async () => valuesOf((await api.students.get(student.id)) ?? student)),
    rules: values => studentFaults(values, settings, t),
    checkedIfChanged: ['phone', 'parentPhone', 'email'], // numbers from a sheet can lack a digit
    record: recordOf,
    save,
    inline: true,
    verbatim: true,
    done({ email }) {
      const [slip] = emailSlip(email, student?.email);
      return slip && { ...slip, tone: 'warning' };
    },
    failed: student ? 'students.toast.update_failed' : 'students.toast.create_failed',
    close: onClose,
    after: onSaved,
  });

  /** Who copies new children from paper presses Enter after each field. */
  const enterKeyHint = student ? undefined : 'next';
  const phoneField = (name: 'phone' | 'parentPhone', label: string) => (
    <Field
      label={label}
      hint={t('students.form.phone_help', { min: settings.phoneMinLength, max: settings.phoneMaxLength })}
    >
      <PhoneInput
        {...form.bind(name)}
        onChange={value => {
          form.set({ [name]: value });
          duplicates.forget();
        }}
        hideInlineError={Boolean(form.mistaken)} // the cursor goes to the refused field, not to a stored half number
        enterKeyHint={name === 'phone' ? enterKeyHint : undefined}
        placeholder={t('students.form.phone_placeholder')}
      />
    </Field>
  );

  const saveLabel = student ? 'common.update' : 'common.save';
  return (
    <FormDialog
      form={form}
      size="lg"
      title={t(student ? 'students.form.title_edit' : 'students.form.title_create')}
      description={t(student ? 'students.form.subtitle_edit' : 'students.form.subtitle_create')}
      submitLabel={t(isWarning ? 'students.form.duplicate_continue_anyway' : saveLabel)}
      submitOnEnter={!isWarning}
    >
      <Field label={t('students.form.full_name')} required>
        <Input
          {...form.bind('fullName')}
          enterKeyHint={enterKeyHint}
          placeholder={t('students.form.name_placeholder')}
          autoFocus
        />
      </Field>
      <FieldRow>
        {phoneField('phone', t('students.form.student_phone'))}
        {phoneField('parentPhone', t('students.form.parent_phone'))}
      </FieldRow>
      <FieldRow>
        <Field label={t('students.form.parent_email')} hint={t('students.form.parent_email_help')}>
          <EmailInput {...form.bind('email')} placeholder={t('students.form.parent_email_placeholder')} />
        </Field>
        <Field label={t('students.form.grade')}>
          <GradeSelect {...form.bind('grade')} />
        </Field>
        {/* Only to correct it: new students get theirs from a group's form or from a booking. */}
        {form.values.gender && <GenderField {...form.bind('gender')} />}
      </FieldRow>
      <BranchField {...form.bind('branchId')} />
      {isAcademic && (
        <FieldRow>
          <Field label={t('students.form.faculty')}>
            <Input {...form.bind('faculty')} placeholder={t('students.form.faculty_placeholder')} />
          </Field>
          <Field label={t('students.form.academic_year')}>
            <Input
              {...form.bind('academicYear')}
              placeholder={t('students.form.academic_year_placeholder')}
            />
          </Field>
        </FieldRow>
      )}
      <Field label={t('students.form.parent_notes')} hint={t('students.form.parent_notes_help')}>
        <Textarea
          {...form.bind('parentNotes')}
          rows={2}
          placeholder={t('students.form.parent_notes_placeholder')}
        />
      </Field>
      <Field label={t('students.form.notes')} hint={t('students.form.notes_help')}>
        <Textarea {...form.bind('notes')} rows={3} placeholder={t('students.form.notes_placeholder')} />
      </Field>
      {isWarning && <DuplicatePanel matches={duplicates.matches} onChosen={onSaved} onClose={onClose} />}
    </FormDialog>
  );
}

/** Students store the name of their grade. It stays an option after the grade was renamed or deleted. */
function GradeSelect({ value, onChange, ref }: Pick<SelectProps, 'value' | 'onChange' | 'ref'>) {
  const { t } = useLanguage();
  const { data: grades, loading } = useOperation(api.grades.listAll, [], { silent: true });
  const names = new Set([...(loading ? [] : ['']), ...(grades ?? []).map(({ name }) => name), value]);
  const options = Array.from(names, name => ({
    value: name,
    label: name || t('students.form.select_grade'),
  }));
  return (
    <SearchSelect
      ref={ref}
      value={value}
      onChange={onChange}
      options={options}
      pending={loading && t('common.loading')}
    />
  );
}
