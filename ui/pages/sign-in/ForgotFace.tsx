import { ArrowLeft, Mail } from 'lucide-react';
import { useState } from 'react';
import { api } from '../../shell/api.ts';
import { Banner, Button, Input } from '../../shell/kit/index.ts';
import { useLanguage } from '../../shell/language.tsx';
import { refuse, useAction } from '../../shell/operations.ts';
import { EntryCard } from './EntryCard.tsx';
import { EntryForm } from './EntryForm.tsx';

export function ForgotFace({ onBack }: { onBack: () => void }) {
  const { t, language } = useLanguage();
  const [email, setEmail] = useState('');
  const [sent, setSent] = useState(false);
  const [error, setError] = useState('');

  const send = useAction(
    async () => {
      setError('');
      if (!email.trim()) refuse('login.err_email_required');
      await api.auth.forgetPassword(email.trim(), language);
      setSent(true);
    },
    { failed: 'login.err_send_reset_failed', tell: setError },
  );

  const leave = () => {
    setError('');
    setSent(false);
    onBack();
  };

  if (sent) {
    return (
      <EntryCard
        title={t('login.reset_sent_title')}
        subtitle={t('login.reset_sent_body', { email: email.trim() })}
      >
        <Button size="lg" icon={ArrowLeft} className="btn-block" onClick={leave}>
          {t('login.back_to_login')}
        </Button>
      </EntryCard>
    );
  }
  return (
    <EntryCard title={t('login.forgot_title')} subtitle={t('login.forgot_subtitle')}>
      <EntryForm onSubmit={send} busy={send.busy}>
        {error && <Banner tone="danger">{error}</Banner>}
        <Input
          type="email"
          size="lg"
          icon={Mail}
          placeholder={t('login.email_placeholder_alt')}
          aria-label={t('common.email')}
          value={email}
          onChange={setEmail}
          disabled={send.busy}
        />
        <Button type="submit" variant="primary" size="lg" className="btn-block" busy={send.busy}>
          {t(send.busy ? 'login.sending' : 'login.send_reset_btn')}
        </Button>
        <Button variant="link" icon={ArrowLeft} onClick={leave}>
          {t('login.back')}
        </Button>
      </EntryForm>
    </EntryCard>
  );
}
