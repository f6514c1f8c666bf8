/*
 * Sends one test message to a typed phone number, using the credentials stored on the server. The
 * form checks that there is a number, refuses while the card has unsaved credentials, and
 * otherwise calls the API. The closing message depends on whether the integration is switched on.
 */
import { Send } from 'lucide-react';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useForm } from '../../shell/data/form.ts';
import { refuse } from '../../shell/data/operations.ts';
import { Button, Field, Form, Input } from '../../shell/kit/index.ts';
import { Frame, Section } from './Section.tsx';

interface WhatsAppTestProps {
  /** Whether the credentials are. The test uses the saved ones, so it asks to save first. */
  isUnsaved: boolean;
  /** Whether families get messages, as saved. */
  isOn: boolean;
  disabled: boolean;
}

export function WhatsAppTest({ isUnsaved, isOn, disabled }: WhatsAppTestProps) {
  const { t } = useLanguage();
  const form = useForm({
    initial: { phone: '' },
    // Asks only for some input. A number such as 0100 passes here and is turned down by the
    // server, whose INVALID_PHONE leads to the same text.
    rules: ({ phone }) => ({
      phone: !phone.trim() && 'settings.integrations.whatsapp.err_test_phone_required',
    }),
    // Without the refusal, the test would try the old credentials while the new ones are on the
    // screen.
    save: ({ phone }) =>
      isUnsaved
        ? refuse('settings.integrations.whatsapp.test.save_first')
        : api.settings.sendWhatsAppTest(phone.trim()),
    // While the integration is off the message still goes out, so the key gets the ending _off and
    // the tone becomes a warning. The number shown is the one the server reports.
    done: ({ to }) => ({
      key: `settings.integrations.whatsapp.toast_test_sent${isOn ? '' : '_off'}`,
      params: { to, switch: t('settings.integrations.whatsapp.enable') },
      tone: isOn ? 'success' : 'warning',
    }),
    failed: 'settings.integrations.whatsapp.err_test_failed',
    codes: {
      WHATSAPP_CONFIG_INCOMPLETE: 'settings.integrations.whatsapp.err_creds_required',
      INVALID_PHONE: 'settings.integrations.whatsapp.err_test_phone_required',
    },
  });

  return (
    <Section>
      <Frame>
        <Field
          label={t('settings.integrations.whatsapp.test.title')}
          hint={t('settings.integrations.whatsapp.test.hint')}
        >
          <Form className="flex gap-2" onSubmit={form.submit}>
            <Input
              {...form.bind('phone')}
              type="tel"
              className="max-w-72"
              placeholder="+201xxxxxxxxx"
              disabled={form.busy}
            />
            <Button type="submit" icon={Send} busy={form.busy} disabled={disabled}>
              {t('settings.integrations.whatsapp.test.send')}
            </Button>
          </Form>
        </Field>
      </Frame>
    </Section>
  );
}
