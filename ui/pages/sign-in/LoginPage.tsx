import { Activity, useState } from 'react';
import { ForgotFace } from './ForgotFace.tsx';
import { LoginFace } from './LoginFace.tsx';

/** One card with two faces; each keeps what was typed while the other one is shown. */
export default function LoginPage() {
  const [mode, setMode] = useState<'login' | 'forgot'>('login');
  return (
    <>
      <Activity mode={mode === 'login' ? 'visible' : 'hidden'}>
        <LoginFace onForgot={() => setMode('forgot')} />
      </Activity>
      <Activity mode={mode === 'forgot' ? 'visible' : 'hidden'}>
        <ForgotFace onBack={() => setMode('login')} />
      </Activity>
    </>
  );
}
