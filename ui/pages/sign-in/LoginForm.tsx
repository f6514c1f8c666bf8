import { Lock, Mail } from 'lucide-react';
import { useState } from 'react';
import { isTextKey } from '../../../common/texts.ts';
import type { CallFailure } from '../../../host/bridge.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { refuse, useAction } from '../../shell/data/operations.ts';
import { Banner, Button, Input, PasswordInput } from '../../shell/kit/index.ts';
import { EntryCard } from './EntryCard.tsx';
import { EntryForm } from './EntryForm.tsx';
import { PasswordVisibilityToggle } from './PasswordVisibilityToggle.tsx';

interface Credentials {
  email: string;
  password: string;
}

interface LoginFormProps {
  credentials: Credentials;
  onChange: (credentials: Credentials) => void;
  error: string;
  onError: (message: string) => void;
  onForgot: () => void;
}

export function LoginForm({ credentials, onChange, error, onError, onForgot }: LoginFormProps) {
  const { t } = useLanguage();
  const { email, password } = credentials;
  const [passwordShown, setPasswordShown] = useState(false);

  const submitLogin = useAction(
    async () => {
      onError('');
      if (!email || !password) refuse('login.err_email_password_required');
      const { user } = await api.auth.signIn(credentials).catch(refuseInLoginWords);
      if (!user) refuse('login.err_no_user_returned');
      window.location.reload();
      await new Promise(() => {}); // stays busy until the page has reloaded
    },
    { failed: 'login.err_login_failed', tell: onError },
  );
  const { busy } = submitLogin;

  return (
    <EntryCard title={t('login.title')} subtitle={t('login.subtitle_short')}>
      <EntryForm onSubmit={submitLogin} busy={busy}>
        {error && <Banner tone="danger">{error}</Banner>}
        <Input
          type="email"
          size="lg"
          icon={Mail}
          placeholder={t('login.email_placeholder')}
          aria-label={t('common.email')}
          autoComplete="username"
          value={email}
          onChange={email => onChange({ email, password })}
          disabled={busy}
        />
        <PasswordInput
          size="lg"
          icon={Lock}
          shown={passwordShown}
          placeholder={t('login.password_short_placeholder')}
          aria-label={t('login.password_short_placeholder')}
          autoComplete="current-password"
          value={password}
          onChange={password => onChange({ email, password })}
          disabled={busy}
          affix={<PasswordVisibilityToggle shown={passwordShown} onChange={setPasswordShown} />}
        />
        <Button type="submit" variant="primary" size="lg" className="btn-block" busy={busy}>
          {t(busy ? 'login.signing_in' : 'login.sign_in_btn')}
        </Button>
        <Button variant="link" onClick={onForgot}>
          {t('login.forgot_password')}
        </Button>
      </EntryForm>
    </EntryCard>
  );
}

/** Some refusals have a text of their own on this page. */
function refuseInLoginWords(failure: CallFailure): never {
  console.error('LOGIN ERROR', failure);
  const key = `login.err_${failure.code}`.toLowerCase();
  if (isTextKey(key)) refuse(key);
  if (failure.reason === 'other_center_account') refuse('login.err_user_not_in_tenant');
  throw failure;
}
