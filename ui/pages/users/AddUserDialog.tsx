import { isEmail, normalizeEmail } from '../../../common/email.ts';
import { MIN_PASSWORD_LENGTH } from '../../../common/password.ts';
import type { StaffRole } from '../../../db/schema/auth.ts';
import type { NewUser, UserRecord } from '../../../host/handlers/users.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useForm } from '../../shell/data/form.ts';
import { EmailInput, emailSlip, Field, FormDialog, Input, SecretInput } from '../../shell/kit/index.ts';
import { RoleAndStatus } from './RoleAndStatus.tsx';

interface AddUserDialogProps {
  users?: UserRecord[];
  onAdded: () => void;
  onClose: () => void;
}

export function AddUserDialog({ users, onAdded, onClose }: AddUserDialogProps) {
  const { t } = useLanguage();
  const form = useForm({
    initial: {
      email: '',
      password: '',
      name: '',
      role: 'staff' as StaffRole,
      isActive: true,
    } satisfies NewUser,
    rules: ({ email, password }) => ({
      email: email.trim()
        ? !isEmail(normalizeEmail(email)) && 'errors.invalid_email'
        : 'users.validation.email_required',
      password: password.length < MIN_PASSWORD_LENGTH && 'users.validation.password_required',
    }),
    // Another address would make a second account, which stays open when the first is disabled.
    fieldRules: ({ email }) => ({
      email: users?.some(user => user.email === normalizeEmail(email)) && 'users.validation.email_in_list',
    }),
    save: values => api.users.create({ ...values, name: values.name.trim() }),
    done: ({ email }) => ({ key: 'users.toast.added', more: emailSlip(email) }),
    failed: 'users.toast.add_failed',
    close: onClose,
    after: onAdded,
  });

  return (
    <FormDialog
      form={form}
      title={t('users.add_dialog.title')}
      description={t('users.add_dialog.description')}
      submitLabel={t('users.add_dialog.submit')}
      busyLabel={t('users.add_dialog.submitting')}
    >
      <Field
        label={t('users.add_dialog.email_label')}
        hint={t('users.add_dialog.email_hint')}
        error={form.errors.email}
        required
      >
        <EmailInput
          {...form.bind('email')}
          placeholder={t('users.add_dialog.email_placeholder')}
          autoComplete="off"
          autoFocus
        />
      </Field>
      <Field label={t('users.add_dialog.password_label')}>
        <SecretInput {...form.bind('password')} placeholder={t('users.add_dialog.password_placeholder')} />
      </Field>
      <Field label={t('users.add_dialog.name_label')}>
        <Input {...form.bind('name')} placeholder={t('users.add_dialog.name_placeholder')} />
      </Field>
      <RoleAndStatus form={form} />
    </FormDialog>
  );
}
