import type { MeetingProvider } from '../../../db/schema/index.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useAction, useOperation } from '../../shell/data/operations.ts';
import { useConfirm } from '../../shell/kit/index.ts';

const COMPONENTS = { zoom: 'ZoomIntegrationCard', teams: 'TeamsIntegrationCard' };

export type Connection = ReturnType<typeof useConnection>;

/** The centre's connection to one provider, and the way to end it. */
export function useConnection(provider: MeetingProvider) {
  const { t } = useLanguage();
  const confirm = useConfirm();
  const { data: row, loading, reload, setData } = useOperation(() => loadRow(provider), [provider]);

  const disconnect = useAction(
    () =>
      confirm({
        title: t(`settings.integrations.${provider}.disconnect_confirm`),
        dangerous: true,
        action: () => api.integrations[`${provider}Disconnect`](),
      }),
    {
      done: `settings.integrations.${provider}.toast.disconnected`,
      failed: `settings.integrations.${provider}.errors.disconnect_failed`,
      after: () => setData(() => null),
    },
  );

  const connected = row?.status === 'active' && row.hasClientSecret;
  return { provider, row, connected, loading, reload, disconnect };
}

async function loadRow(provider: MeetingProvider) {
  try {
    return (await api.integrations.list()).find(row => row.provider === provider) ?? null;
  } catch (error) {
    console.error(`[${COMPONENTS[provider]}] load failed:`, error);
    return null;
  }
}
