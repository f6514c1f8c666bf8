import { Video } from 'lucide-react';
import { useMemo } from 'react';
import type { ZoomInput } from '../../../host/handlers/integrations.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useForm } from '../../shell/data/form.ts';
import { Field, FieldRow, Input, SecretInput } from '../../shell/kit/index.ts';
import { ConnectionCard } from './ConnectionCard.tsx';
import { ConnectionSetup, trimAll } from './ConnectionSetup.tsx';
import { unlessBusy, useConnection } from './useConnection.ts';

const STEPS = ([1, 2, 'activate', 3] as const).map(
  step => `settings.integrations.zoom.setup_step_${step}` as const,
);
const EXAMPLE_ACCOUNT = 'abc123XYZ';

export function ZoomIntegrationCard({ tenantId }: { tenantId?: string }) {
  const { t } = useLanguage();
  const connection = useConnection('zoom');
  const { row, reload } = connection;
  const form = useForm({
    keptAs: 'zoom',
    initial: useMemo(
      () =>
        ({
          accountId: row?.accountId ?? '',
          clientId: row?.clientId ?? '',
          clientSecret: '',
          webhookSecret: '',
        }) satisfies ZoomInput,
      [row],
    ),
    follows: true,
    rules({ accountId, clientId, clientSecret }) {
      const given = (value: string) =>
        !value.trim() && 'settings.integrations.zoom.errors.missing_credentials';
      return {
        accountId: given(accountId),
        clientId: given(clientId),
        clientSecret: given(clientSecret),
      };
    },
    save: values => api.integrations.zoomConnect(trimAll(values)),
    done: 'settings.integrations.zoom.toast.connected',
    failed: 'settings.integrations.zoom.errors.connect_failed',
    codes: {
      ZOOM_AUTH_FAILED: unlessBusy('settings.integrations.zoom.errors.zoom_auth_failed'),
      MISSING_CREDENTIALS: 'settings.integrations.zoom.errors.missing_credentials',
    },
    after: reload,
  });

  return (
    <ConnectionCard connection={connection} icon={Video} isHalfFilled={form.isChanged}>
      <ConnectionSetup provider="zoom" tenantId={tenantId} steps={STEPS} form={form}>
        <FieldRow>
          <Field label={t('settings.integrations.zoom.account_id_label')} required>
            <Input {...form.bind('accountId')} code placeholder={EXAMPLE_ACCOUNT} />
          </Field>
          <Field label={t('settings.integrations.zoom.client_id_label')} required>
            <Input {...form.bind('clientId')} code placeholder="…" />
          </Field>
        </FieldRow>
        <Field label={t('settings.integrations.zoom.client_secret_label')} required>
          <SecretInput
            {...form.bind('clientSecret')}
            placeholder={t('settings.integrations.zoom.client_secret_placeholder')}
          />
        </Field>
        <Field
          label={t('settings.integrations.zoom.webhook_secret_label')}
          hint={t('settings.integrations.zoom.webhook_secret_help')}
        >
          <SecretInput
            {...form.bind('webhookSecret')}
            placeholder={t('settings.integrations.zoom.webhook_secret_placeholder')}
          />
        </Field>
      </ConnectionSetup>
    </ConnectionCard>
  );
}
