import { ArrowLeft, Mail } from 'lucide-react';
import { useState } from 'react';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { refuse, useAction } from '../../shell/data/operations.ts';
import { Banner, Button, Input } from '../../shell/kit/index.ts';
import { EntryCard } from './EntryCard.tsx';
import { EntryForm } from './EntryForm.tsx';

interface ForgotPasswordFormProps {
  email: string;
  onChange: (email: string) => void;
  error: string;
  onError: (message: string) => void;
  onBack: () => void;
}

export function ForgotPasswordForm({ email, onChange, error, onError, onBack }: ForgotPasswordFormProps) {
  const { t, language } = useLanguage();
  const [sent, setSent] = useState(false);

  const send = useAction(
    async () => {
      onError('');
      if (!email.trim()) refuse('login.err_email_required');
      await api.auth.forgetPassword(email.trim(), language);
      setSent(true);
    },
    { failed: 'login.err_send_reset_failed', tell: onError },
  );

  if (sent) {
    return (
      <EntryCard
        title={t('login.reset_sent_title')}
        subtitle={t('login.reset_sent_body', { email: email.trim() })}
      >
        <Button size="lg" icon={ArrowLeft} className="btn-block" onClick={onBack}>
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
          onChange={onChange}
          disabled={send.busy}
        />
        <Button type="submit" variant="primary" size="lg" className="btn-block" busy={send.busy}>
          {t(send.busy ? 'login.sending' : 'login.send_reset_btn')}
        </Button>
        <Button variant="link" icon={ArrowLeft} onClick={onBack}>
          {t('login.back')}
        </Button>
      </EntryForm>
    </EntryCard>
  );
}
