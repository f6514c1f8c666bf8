import type { TextKey } from '../../../common/texts.ts';
import type { MeetingProvider } from '../../../db/schema/index.ts';
import type { CallFailure } from '../../../host/bridge.ts';
import type { Integration } from '../../../host/handlers/integrations.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useAction, useOperation } from '../../shell/data/operations.ts';
import { useConfirm } from '../../shell/kit/index.ts';

const COMPONENTS = { zoom: 'ZoomIntegrationCard', teams: 'TeamsIntegrationCard' };

export type Connection = ReturnType<typeof useConnection>;

export function useConnection(provider: MeetingProvider) {
  const { t } = useLanguage();
  const confirm = useConfirm();
  const { data: row, loading, reload, setData } = useOperation(() => loadRow(provider), [provider]);

  const disconnect = useAction(
    () =>
      confirm({
        title: t(`settings.integrations.${provider}.disconnect_confirm`),
        cancelText: t('common.back'),
        dangerous: true,
        action: () => api.integrations[`${provider}Disconnect`](),
      }),
    {
      done: `settings.integrations.${provider}.toast.disconnected`,
      failed: `settings.integrations.${provider}.errors.disconnect_failed`,
      after: () => setData(() => null),
    },
  );

  return { provider, row, connected: isConnected(row), loading, reload, disconnect };
}

export const isConnectedTo = async (provider: MeetingProvider) => isConnected(await loadRow(provider));

const isConnected = (row?: Integration | null) => row?.status === 'active' && row.hasClientSecret;

/** A busy provider also refuses valid credentials, with the same code. */
export const unlessBusy =
  (text: TextKey) =>
  ({ reason }: CallFailure): TextKey =>
    reason === 'provider_busy' ? 'errors.provider_busy' : text;

async function loadRow(provider: MeetingProvider) {
  try {
    return (await api.integrations.list()).find(row => row.provider === provider) ?? null;
  } catch (error) {
    console.error(`[${COMPONENTS[provider]}] load failed:`, error);
    return null;
  }
}
