import { Users } from 'lucide-react';
import { useMemo } from 'react';
import type { TeamsInput } from '../../../host/handlers/integrations.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { addresses } from '../../shell/data/addresses.ts';
import { api } from '../../shell/data/api.ts';
import { useForm } from '../../shell/data/form.ts';
import { Banner, Field, Input, SecretInput, StatusBadge } from '../../shell/kit/index.ts';
import { ConnectionCard } from './ConnectionCard.tsx';
import { ConnectionSetup, trimAll } from './ConnectionSetup.tsx';
import { unlessBusy, useConnection } from './useConnection.ts';

const STEPS = ([1, 2, 3, 4] as const).map(step => `settings.integrations.teams.setup_step_${step}` as const);
const EXAMPLE_ID = '00000000-0000-0000-0000-000000000000';

export function TeamsIntegrationCard({ tenantId }: { tenantId?: string }) {
  const { t } = useLanguage();
  const connection = useConnection('teams');
  const { row, reload } = connection;
  const form = useForm({
    keptAs: 'teams',
    initial: useMemo(
      () =>
        ({
          azureTenantId: row?.accountId ?? '',
          clientId: row?.clientId ?? '',
          clientSecret: '',
        }) satisfies TeamsInput,
      [row],
    ),
    follows: true,
    rules: values =>
      Object.fromEntries(
        Object.entries(values).map(([name, value]) => [
          name,
          !value.trim() && 'settings.integrations.teams.errors.missing_credentials',
        ]),
      ),
    save: values => api.integrations.teamsConnect(trimAll(values)),
    done: 'settings.integrations.teams.toast.connected',
    failed: 'settings.integrations.teams.errors.connect_failed',
    codes: {
      TEAMS_AUTH_FAILED: unlessBusy('settings.integrations.teams.errors.teams_auth_failed'),
      TEAMS_SUBSCRIPTION_FAILED: unlessBusy('settings.integrations.teams.errors.subscription_failed'),
      MISSING_CREDENTIALS: 'settings.integrations.teams.errors.missing_credentials',
    },
    after: reload,
  });

  return (
    <ConnectionCard
      connection={connection}
      icon={Users}
      badge={<StatusBadge variant="warning">{t('settings.integrations.teams.beta')}</StatusBadge>}
      notice={
        <Banner tone="warning">
          {t('settings.integrations.teams.beta_notice', { email: addresses.SUPPORT_EMAIL })}
        </Banner>
      }
      isHalfFilled={form.isChanged}
    >
      <ConnectionSetup provider="teams" tenantId={tenantId} steps={STEPS} form={form}>
        <Field label={t('settings.integrations.teams.tenant_id_label')} required>
          <Input {...form.bind('azureTenantId')} code placeholder={EXAMPLE_ID} />
        </Field>
        <Field label={t('settings.integrations.teams.client_id_label')} required>
          <Input {...form.bind('clientId')} code placeholder={EXAMPLE_ID} />
        </Field>
        <Field label={t('settings.integrations.teams.client_secret_label')} required>
          <SecretInput
            {...form.bind('clientSecret')}
            placeholder={t('settings.integrations.teams.client_secret_placeholder')}
          />
        </Field>
      </ConnectionSetup>
    </ConnectionCard>
  );
}
