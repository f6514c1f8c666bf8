import { useState } from 'react';
import { useSearchParams } from 'react-router-dom';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { ForgotPasswordForm } from './ForgotPasswordForm.tsx';
import { LoginForm } from './LoginForm.tsx';

/** Both forms keep what was typed while the other is shown. */
export default function LoginPage() {
  const { t } = useLanguage();
  const [params] = useSearchParams();
  const [mode, setMode] = useState<'login' | 'forgot'>('login');
  const [credentials, setCredentials] = useState({ email: '', password: '' });
  const [forgotEmail, setForgotEmail] = useState('');
  const [error, setError] = useState(params.has('expired') ? t('errors.auth_required') : '');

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
