import type { ReactNode } from 'react';
import { normalizeEmail } from '../../../common/email.ts';
import type { Teacher } from '../../../db/schema/index.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import type { FormState } from '../../shell/data/form.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { isolated } from '../../shell/display/format.ts';
import { EmailInput, Field, FieldRow, Input, Note, PhoneInput, Select } from '../../shell/kit/index.ts';
import { hasOpenAccountAt } from './open-accounts.ts';
import { isRequired, type TeacherValues } from './teacher-values.ts';

const TITLES = ['Dr.', 'Prof.', 'Mr.', 'Ms.'].map(title => ({
  value: title,
  label: <bdi dir="ltr">{title}</bdi>,
}));
const GENDERS = ['male', 'female'] as const;
const STATUSES = ['active', 'inactive'] as const;

interface TeacherFieldsProps {
  teacher?: Teacher;
  form: FormState<TeacherValues>;
  photo: ReactNode;
  academicTitle?: ReactNode;
  commission: ReactNode;
}

/** The common fields of the full and the short form. The fields that differ are passed in. */
export function TeacherFields({ teacher, form, photo, academicTitle, commission }: TeacherFieldsProps) {
  const { t } = useLanguage();
  const options = (values: typeof GENDERS | typeof STATUSES) =>
    values.map(value => ({ value, label: t(`teachers.form.${value}`) }));
  return (
    <div className="flex flex-wrap items-start gap-6">
      <div className="flex min-w-72 flex-1 flex-col gap-4">
        <FieldRow>
          <Field label={t('teachers.form.full_name')} required>
            <Input {...form.bind('name')} autoFocus />
          </Field>
          <Field label={t('teachers.form.specialty')} required={isRequired('specialization', teacher)}>
            <Input {...form.bind('specialization')} />
          </Field>
          <Field label={t('teachers.form.email')} required={isRequired('email', teacher)}>
            <EmailInput {...form.bind('email')} />
            {teacher && normalizeEmail(form.values.email) !== normalizeEmail(form.base.email) && (
              <FormerAccount email={form.base.email} />
            )}
          </Field>
          <Field label={t('teachers.form.phone')} required={isRequired('phone', teacher)}>
            <PhoneInput {...form.bind('phone')} />
          </Field>
          <Field label={t('teachers.form.title_field')}>
            <Select {...form.bind('title')} options={TITLES} placeholder={form.values.title} />
          </Field>
          {academicTitle}
          <Field label={t('teachers.form.gender')} required>
            <Select {...form.bind('gender')} options={options(GENDERS)} />
          </Field>
          {commission}
          <Field label={t('teachers.form.status')} required>
            <Select
              value={form.values.active ? 'active' : 'inactive'}
              onChange={status => form.set({ active: status === 'active' })}
              options={options(STATUSES)}
            />
          </Field>
        </FieldRow>
      </div>
      {/* Shown first, but last in the document, so that the dialog opens with the focus on the name. */}
      <div className="order-first">{photo}</div>
    </div>
  );
}

/** A new address doesn't change the account at the old one. */
function FormerAccount({ email }: { email: string }) {
  const { t } = useLanguage();
  const { data: isOpen } = useOperation(() => hasOpenAccountAt(email), [email], { silent: true });
  return isOpen && <Note>{t('teachers.account_stays_open', { name: isolated(email) })}</Note>;
}
