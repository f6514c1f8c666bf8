import { Mail, Send } from 'lucide-react';
import { useState } from 'react';
import { useLanguage } from '../../shell/contexts/language.tsx';
import {
  Button,
  Card,
  Field,
  FieldRow,
  Input,
  SecretInput,
  Select,
  SwitchRow,
} from '../../shell/kit/index.ts';
import type { SettingsDraft } from './draft.ts';
import { NumberSetting } from './NumberSetting.tsx';
import { Section } from './Section.tsx';
import { SmtpTestDialog } from './SmtpTestDialog.tsx';

export function EmailsCard({ draft }: { draft: SettingsDraft }) {
  const { t } = useLanguage();
  const [testing, setTesting] = useState(false);
  const off = !draft.values.smtpEnabled;

  return (
    <Card icon={Mail} title={t('settings.emails.title')} description={t('settings.emails.description')}>
      <Section>
        <SwitchRow label={t('settings.emails.enable')} {...draft.bindChecked('smtpEnabled')} />
      </Section>
      <Section>
        <p className="hint">{t('settings.emails.gmail_help')}</p>
        <FieldRow>
          <Field label={t('settings.emails.host')}>
            <Input {...draft.bind('smtpHost')} dir="ltr" placeholder="smtp.example.com" disabled={off} />
          </Field>
          <Field label={t('settings.emails.port')}>
            <NumberSetting draft={draft} name="smtpPort" disabled={off} />
          </Field>
          <Field label={t('settings.emails.username')}>
            <Input
              {...draft.bind('smtpUsername')}
              dir="ltr"
              placeholder="office@example.com"
              disabled={off}
            />
          </Field>
          <Field label={t('settings.emails.password')}>
            {/* Until the settings are loaded, the field holds the cache's placeholder instead of the password. */}
            <SecretInput {...draft.bind('smtpPassword')} disabled={off || !draft.current} />
          </Field>
          <Field label={t('settings.emails.security')}>
            <Select
              {...draft.bind('smtpSecure')}
              options={[
                { value: 'none', label: t('settings.emails.security_none') },
                { value: 'ssl', label: 'SSL' },
                { value: 'tls', label: 'TLS' },
              ]}
              placeholder={t('settings.emails.select_security')}
              disabled={off}
            />
          </Field>
          <Field label={t('settings.emails.from_name')}>
            <Input {...draft.bind('smtpFromName')} placeholder="Morvelo" disabled={off} />
          </Field>
        </FieldRow>
        <Field label={t('settings.emails.from_email')}>
          <Input
            {...draft.bind('smtpFromEmail')}
            type="email"
            placeholder="no-reply@example.com"
            disabled={off}
          />
        </Field>
        <div>
          {/* The test saves the settings first. */}
          <Button
            icon={Send}
            disabled={off || !draft.current}
            onClick={() => draft.leadToUnreadable() && setTesting(true)}
          >
            {t('settings.emails.send_test_btn')}
          </Button>
        </div>
      </Section>
      {testing && <SmtpTestDialog draft={draft} onClose={() => setTesting(false)} />}
    </Card>
  );
}
