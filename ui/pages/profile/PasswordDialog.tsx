import { MIN_PASSWORD_LENGTH } from '../../../common/password.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { SERVICE_AWAY } from '../../shell/data/errors.ts';
import { useForm } from '../../shell/data/form.ts';
import { Banner, Field, FormDialog, SecretInput } from '../../shell/kit/index.ts';

export function PasswordDialog({ onClose }: { onClose: () => void }) {
  const { t } = useLanguage();
  const form = useForm({
    initial: { currentPassword: '', newPassword: '', confirmation: '' },
    rules: ({ currentPassword, newPassword, confirmation }) => ({
      currentPassword: !currentPassword && 'profile.validation.current_required',
      newPassword: newPassword.length < MIN_PASSWORD_LENGTH && 'profile.validation.new_min',
      confirmation: newPassword !== confirmation && 'profile.validation.no_match',
    }),
    save: ({ currentPassword, newPassword }) => api.auth.changePassword({ currentPassword, newPassword }),
    done: 'profile.toast.pw_changed',
    failed: 'profile.toast.pw_failed',
    codes: SERVICE_AWAY,
    close: onClose,
  });

  return (
    <FormDialog
      form={form}
      size="sm"
      title={t('profile.pw_dialog.title')}
      description={t('profile.pw_dialog.description')}
      submitLabel={t('profile.pw_dialog.submit')}
      busyLabel={t('profile.pw_dialog.submitting')}
    >
      <Banner tone="info">{t('profile.pw_dialog.others_stay')}</Banner>
      <Field label={t('profile.pw_dialog.current_label')}>
        <SecretInput {...form.bind('currentPassword')} autoFocus />
      </Field>
      <Field label={t('profile.pw_dialog.new_label')}>
        <SecretInput {...form.bind('newPassword')} />
      </Field>
      <Field label={t('profile.pw_dialog.confirm_label')}>
        <SecretInput {...form.bind('confirmation')} />
      </Field>
    </FormDialog>
  );
}
