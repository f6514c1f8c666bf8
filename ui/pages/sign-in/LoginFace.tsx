import { Lock, Mail } from 'lucide-react';
import { useState } from 'react';
import { useSearchParams } from 'react-router-dom';
import type { CallFailure } from '../../../host/bridge.ts';
import { api } from '../../shell/api.ts';
import { Banner, Button, Input } from '../../shell/kit/index.ts';
import { useLanguage } from '../../shell/language.tsx';
import { refuse, useAction } from '../../shell/operations.ts';
import { isTextKey } from '../../shell/texts.ts';
import { EntryCard } from './EntryCard.tsx';
import { EntryForm } from './EntryForm.tsx';
import { PasswordVisibilityToggle } from './PasswordVisibilityToggle.tsx';

export function LoginFace({ onForgot }: { onForgot: () => void }) {
  const { t } = useLanguage();
  const [params] = useSearchParams();
  const [email, setEmail] = useState('');
  const [password, setPassword] = useState('');
  const [passwordShown, setPasswordShown] = useState(false);
  const [error, setError] = useState(params.has('expired') ? t('errors.auth_required') : '');

  const submitLogin = useAction(
    async () => {
      setError('');
      if (!email || !password) refuse('login.err_email_password_required');
      const { user } = await api.auth.signIn({ email, password }).catch(refuseInLoginWords);
      if (!user) refuse('login.err_no_user_returned');
      window.location.reload();
      await new Promise(() => {}); // stays busy until the new page is there
    },
    { failed: 'login.err_login_failed', tell: setError },
  );
  const { busy } = submitLogin;

  const leave = () => {
    setError('');
    onForgot();
  };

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
          onChange={setEmail}
          disabled={busy}
        />
        <Input
          type={passwordShown ? 'text' : 'password'}
          dir="ltr"
          size="lg"
          icon={Lock}
          placeholder={t('login.password_short_placeholder')}
          aria-label={t('login.password_short_placeholder')}
          autoComplete="current-password"
          value={password}
          onChange={setPassword}
          disabled={busy}
          affix={<PasswordVisibilityToggle shown={passwordShown} onChange={setPasswordShown} />}
        />
        <Button type="submit" variant="primary" size="lg" className="btn-block" busy={busy}>
          {t(busy ? 'login.signing_in' : 'login.sign_in_btn')}
        </Button>
        <Button variant="link" onClick={leave}>
          {t('login.forgot_password')}
        </Button>
      </EntryForm>
    </EntryCard>
  );
}

/** The login explains some refusals better than the texts that all screens share. */
function refuseInLoginWords(failure: CallFailure): never {
  console.error('LOGIN ERROR', failure);
  const key = `login.err_${failure.code}`.toLowerCase();
  if (isTextKey(key)) refuse(key);
  throw failure;
}
