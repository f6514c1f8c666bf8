import { Building2, Lock, Mail, User } from 'lucide-react';
import { useState } from 'react';
import { isEmail } from '../../../common/email.ts';
import { MIN_PASSWORD_LENGTH } from '../../../common/password.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { refuse, useAction } from '../../shell/data/operations.ts';
import { Banner, Button, Field, Input, PasswordInput, StatusBadge } from '../../shell/kit/index.ts';
import { EntryCard } from './EntryCard.tsx';
import { EntryForm } from './EntryForm.tsx';
import { PasswordVisibilityToggle } from './PasswordVisibilityToggle.tsx';

interface CreateFirstAdminWizardProps {
  tenantName: string;
  ownerEmail: string | null;
  onDone: (signedIn: boolean) => void;
}

/** Creates the centre's first user, its owner. */
export function CreateFirstAdminWizard({ tenantName, ownerEmail, onDone }: CreateFirstAdminWizardProps) {
  const { t } = useLanguage();
  const [name, setName] = useState('');
  const [email, setEmail] = useState(ownerEmail ?? '');
  const [password, setPassword] = useState('');
  const [confirmation, setConfirmation] = useState('');
  const [passwordShown, setPasswordShown] = useState(false);
  const [error, setError] = useState('');

  const create = useAction(
    async () => {
      setError('');
      if (!name.trim()) refuse('first_admin.err_name_required');
      if (!email.trim()) refuse('first_admin.err_email_required');
      if (!isEmail(email.trim())) refuse('first_admin.err_email_invalid');
      if (password.length < MIN_PASSWORD_LENGTH) refuse('first_admin.err_password_short');
      if (password !== confirmation) refuse('first_admin.err_password_mismatch');
      const account = { name: name.trim(), email: email.trim().toLowerCase(), password };
      const { autoSignedIn } = await api.auth.createFirstAdmin(account).catch(async failure => {
        const { needed } = await api.auth.getFirstAdminStatus();
        if (needed !== false) throw failure;
        // Either the account was created and the answer lost, or a colleague was faster: then this sign-in fails.
        return { autoSignedIn: await api.auth.signIn(account).then(Boolean, () => false) };
      });
      onDone(Boolean(autoSignedIn));
    },
    { failed: 'first_admin.err_failed', tell: setError },
  );
  const { busy } = create;

  return (
    <EntryCard title={t('first_admin.title')} subtitle={t('first_admin.subtitle')}>
      <EntryForm onSubmit={create} busy={busy}>
        {tenantName && <StatusBadge icon={Building2}>{tenantName}</StatusBadge>}
        <Field label={t('first_admin.name_label')}>
          <Input
            size="lg"
            icon={User}
            placeholder={t('first_admin.name_placeholder')}
            value={name}
            onChange={setName}
            disabled={busy}
          />
        </Field>
        <Field label={t('first_admin.email_label')}>
          <Input
            type="email"
            size="lg"
            icon={Mail}
            placeholder="admin@example.com"
            value={email}
            onChange={setEmail}
            disabled={busy}
          />
        </Field>
        <Field label={t('first_admin.password_label')}>
          <PasswordInput
            size="lg"
            icon={Lock}
            shown={passwordShown}
            placeholder={t('first_admin.password_placeholder')}
            autoComplete="new-password"
            value={password}
            onChange={setPassword}
            disabled={busy}
            affix={
              <PasswordVisibilityToggle shown={passwordShown} onChange={setPasswordShown} tabIndex={-1} />
            }
          />
        </Field>
        <Field label={t('first_admin.confirm_password_label')}>
          <PasswordInput
            size="lg"
            icon={Lock}
            shown={passwordShown}
            placeholder={t('first_admin.confirm_password_placeholder')}
            autoComplete="new-password"
            value={confirmation}
            onChange={setConfirmation}
            disabled={busy}
          />
        </Field>
        {error && <Banner tone="danger">{error}</Banner>}
        <Button type="submit" variant="primary" size="lg" className="btn-block" busy={busy}>
          {t(busy ? 'first_admin.creating' : 'first_admin.create_btn')}
        </Button>
        <p className="hint">{t('first_admin.footnote')}</p>
      </EntryForm>
    </EntryCard>
  );
}
