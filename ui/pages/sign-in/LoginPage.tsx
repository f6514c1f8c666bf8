import { useEffect, useState } from 'react';
import { useSearchParams } from 'react-router-dom';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { ForgotPasswordForm } from './ForgotPasswordForm.tsx';
import { LoginForm } from './LoginForm.tsx';

const RETRY_MS = 5000;

/** Both forms keep what was typed while the other is shown. */
export default function LoginPage() {
  const { t } = useLanguage();
  const [params] = useSearchParams();
  const [mode, setMode] = useState<'login' | 'forgot'>('login');
  const [credentials, setCredentials] = useState({ email: '', password: '' });
  const [forgotEmail, setForgotEmail] = useState('');
  const [error, setError] = useState(params.has('expired') ? t('errors.auth_required') : '');

  // After a power cut, the computer is often there before the router, and its user is still signed in.
  // Once somebody has typed, he would take that for his own sign-in, even if the fields are empty again.
  const [isUsed, setIsUsed] = useState(false);
  if (!isUsed && (credentials.email || credentials.password || forgotEmail)) setIsUsed(true);
  const { data } = useOperation(() => (isUsed ? undefined : api.auth.restoreSession()), [isUsed], {
    silent: true,
    pollMs: RETRY_MS,
  });
  useEffect(() => {
    if (data?.user) window.location.reload();
  }, [data]);

  const show = (next: typeof mode) => () => {
    setError('');
    setMode(next);
  };
  return mode === 'login' ? (
    <LoginForm
      credentials={credentials}
      onChange={setCredentials}
      error={error}
      onError={setError}
      onForgot={show('forgot')}
    />
  ) : (
    <ForgotPasswordForm
      email={forgotEmail}
      onChange={setForgotEmail}
      error={error}
      onError={setError}
      onBack={show('login')}
    />
  );
}
