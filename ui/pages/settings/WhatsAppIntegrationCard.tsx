/*
 * Edits the centre's WhatsApp record on a card with its own save button. The loaded record passes
 * through toCardRecord and becomes the form's starting point; until then NO_RECORD fills the
 * fields and they stay disabled. A save sends the changes and puts the server's answer back into
 * the record, which the form follows. The test at the bottom compares the typed credentials with
 * the saved ones, because it can only use the latter.
 */
import { MessageCircle, Save } from 'lucide-react';
import {
  type SettingsRecord,
  WHATSAPP_SETTINGS_KEY,
  type WhatsAppSettings,
} from '../../../common/centre-settings.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useForm } from '../../shell/data/form.ts';
import { useOperation } from '../../shell/data/operations.ts';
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
import { Pending } from '../../shell/layout/Pending.tsx';
import { Section } from './Section.tsx';
import { WhatsAppTest } from './WhatsAppTest.tsx';

/**
 * Each name is a key of the record's events and also the end of a text key.
 */
const EVENTS = ['lesson_cancelled', 'lesson_rescheduled'] as const;

/** Keeps the fields that other programs store in the record. */
const toCardRecord = (stored: SettingsRecord<typeof WHATSAPP_SETTINGS_KEY>): WhatsAppSettings => ({
  ...stored,
  enabled: Boolean(stored.enabled),
  provider: stored.provider || 'ultramsg',
  instanceId: String(stored.instanceId ?? ''),
  token: String(stored.token ?? ''),
  senderPhone: stored.senderPhone ?? '',
  events: {
    ...stored.events,
    lesson_cancelled: stored.events?.lesson_cancelled !== false,
    lesson_rescheduled: stored.events?.lesson_rescheduled !== false,
  },
});

/**
 * The card's view of an empty record: switched off, provider ultramsg, empty credentials, and both
 * events on, because a missing event isn't false.
 */
const NO_RECORD = toCardRecord({});
const load = () => api.settings.get(WHATSAPP_SETTINGS_KEY).then(toCardRecord);

export function WhatsAppIntegrationCard() {
  const { t } = useLanguage();
  const record = useOperation(load, [], { silent: true });
  // The form is kept under its own name, so the input outlives a change of tab, when the card is
  // removed. It starts from NO_RECORD and moves on to the loaded record.
  const { values, set, bind, bindChecked, ...form } = useForm({
    keptAs: 'whatsapp',
    initial: record.data ?? NO_RECORD,
    follows: true,
    // Credentials are required only while the integration is on, so a centre can switch it off
    // with both fields empty. Spaces alone count as empty, and false means that there is no error.
    rules: ({ enabled, instanceId, token }) => ({
      instanceId: enabled && !instanceId.trim() && 'settings.integrations.whatsapp.err_creds_required',
      token: enabled && !token.trim() && 'settings.integrations.whatsapp.err_creds_required',
    }),
    within: true,
    // The full values are ignored in favour of the changes, so that a field someone else stored in
    // the meantime isn't overwritten with the old one shown here. The answer replaces the loaded
    // record, and with it the base that the test's comparison relies on.
    async save(_, changes) {
      const stored = await api.settings.save({ key: WHATSAPP_SETTINGS_KEY, value: NO_RECORD, changes });
      record.setData(() => toCardRecord(stored.value));
    },
    done: 'settings.integrations.whatsapp.toast_saved',
    failed: 'settings.integrations.whatsapp.err_save',
  });
  // Saving before the record is loaded would overwrite the centre's token.
  const disabled = !record.data;

  // An event switch copies the other events first, since set receives the whole events object. For
  // the test only the two credentials matter: typing instance8 over a saved instance7 makes it ask
  // for a save, while a changed event doesn't. Whether the integration is on is read from the
  // saved base, not from the switch on the screen.
  return (
    <Card
      icon={MessageCircle}
      tone="mint"
      title={t('settings.integrations.whatsapp.title')}
      description={t('settings.integrations.whatsapp.description')}
    >
      <Section>
        <Pending operation={record} placeholder={null} failure={t('settings.not_loaded')} />
        <SwitchRow
          label={t('settings.integrations.whatsapp.enable')}
          {...bindChecked('enabled')}
          disabled={disabled}
        />
        <Field
          label={t('settings.integrations.whatsapp.provider')}
          hint={t('settings.integrations.whatsapp.provider_hint')}
        >
          <Select
            {...bind('provider')}
            options={[
              { value: 'ultramsg', label: 'UltraMSG' },
              {
                value: 'cloud_api',
                label: `WhatsApp Cloud API · ${t('settings.integrations.whatsapp.coming_soon')}`,
                disabled: true,
              },
            ]}
            disabled={disabled}
          />
        </Field>
        <FieldRow>
          <Field label={t('settings.integrations.whatsapp.instance_id')}>
            <Input code {...bind('instanceId')} placeholder="instance12345" disabled={disabled} />
          </Field>
          <Field label={t('settings.integrations.whatsapp.token')}>
            <SecretInput
              {...bind('token')}
              placeholder={t('settings.integrations.whatsapp.token_placeholder')}
              showLabel={t('settings.integrations.whatsapp.show_token')}
              hideLabel={t('settings.integrations.whatsapp.hide_token')}
              disabled={disabled}
            />
          </Field>
          <Field label={t('settings.integrations.whatsapp.sender')}>
            <Input {...bind('senderPhone')} type="tel" placeholder="+201xxxxxxxxx" disabled={disabled} />
          </Field>
        </FieldRow>
      </Section>
      <Section
        title={t('settings.integrations.whatsapp.events.title')}
        help={t('settings.integrations.whatsapp.events.hint')}
      >
        {EVENTS.map(event => (
          <SwitchRow
            key={event}
            label={t(`settings.integrations.whatsapp.events.${event}`)}
            checked={values.events[event]}
            onChange={on => set({ events: { ...values.events, [event]: on } })}
            disabled={disabled}
          />
        ))}
        <div>
          <Button variant="primary" icon={Save} busy={form.busy} disabled={disabled} onClick={form.submit}>
            {t('common.save')}
          </Button>
        </div>
      </Section>
      <WhatsAppTest
        isUnsaved={values.instanceId !== form.base.instanceId || values.token !== form.base.token}
        isOn={form.base.enabled}
        disabled={!values.instanceId.trim() || !values.token.trim()}
      />
    </Card>
  );
}
