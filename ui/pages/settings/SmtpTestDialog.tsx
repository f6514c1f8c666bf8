import { useLanguage } from '../../shell/contexts/language.tsx';
import { addresses } from '../../shell/data/addresses.ts';
import { api } from '../../shell/data/api.ts';
import { useForm } from '../../shell/data/form.ts';
import { Field, FormDialog, Input } from '../../shell/kit/index.ts';
import type { SettingsDraft } from './draft.ts';

/** Saves the settings first, so that the test uses what the page shows. */
export function SmtpTestDialog({ draft, onClose }: { draft: SettingsDraft; onClose: () => void }) {
  const { t } = useLanguage();
  const adminEmail = draft.values.adminEmail ?? '';
  const isPlaceholder = adminEmail.endsWith(`@${addresses.MAKER_MAIL_DOMAIN}`);

  const form = useForm({
    initial: { to: isPlaceholder ? '' : adminEmail },
    rules: ({ to }) => ({ to: !to.trim() && 'settings.emails.test_email_required' }),
    save: async ({ to }) => (await draft.saveChanges()) && api.settings.sendSmtpTest(to.trim()),
    done: ({ to }) => ({ key: 'settings.emails.test_sent', params: { to } }),
    failed: 'settings.emails.test_failed',
    close: onClose,
  });

  return (
    <FormDialog
      form={form}
      size="sm"
      title={t('settings.emails.test_dialog_title')}
      description={t('settings.emails.test_dialog_description')}
      submitLabel={t('settings.emails.test_send_btn')}
      busyLabel={t('settings.emails.test_sending')}
    >
      <Field label={t('settings.emails.test_recipient')}>
        <Input {...form.bind('to')} type="email" placeholder="you@example.com" autoFocus />
      </Field>
    </FormDialog>
  );
}
