import { useState } from 'react';
import { useSearchParams } from 'react-router-dom';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { ForgotFace } from './ForgotFace.tsx';
import { LoginFace } from './LoginFace.tsx';

/** One card with two faces. What was typed on one is still there after a look at the other. */
export default function LoginPage() {
  const { t } = useLanguage();
  const [params] = useSearchParams();
  const [mode, setMode] = useState<'login' | 'forgot'>('login');
  const [credentials, setCredentials] = useState({ email: '', password: '' });
  const [forgotEmail, setForgotEmail] = useState('');
  const [error, setError] = useState(params.has('expired') ? t('errors.auth_required') : '');

  const show = (face: typeof mode) => () => {
    setError('');
    setMode(face);
  };
  return mode === 'login' ? (
    <LoginFace
      credentials={credentials}
      onChange={setCredentials}
      error={error}
      onError={setError}
      onForgot={show('forgot')}
    />
  ) : (
    <ForgotFace
      email={forgotEmail}
      onChange={setForgotEmail}
      error={error}
      onError={setError}
      onBack={show('login')}
    />
  );
}
