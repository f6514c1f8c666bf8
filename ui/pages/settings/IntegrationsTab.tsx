import { api } from '../../shell/data/api.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { TeamsIntegrationCard, ZoomIntegrationCard } from '../meetings/index.ts';
import { WhatsAppIntegrationCard } from './WhatsAppIntegrationCard.tsx';

export function IntegrationsTab() {
  // Needed only for the webhook addresses: connecting works without it.
  const tenantId = useOperation(() => api.tenants.getCurrent(), [], { silent: true }).data?.id;
  return (
    <>
      <ZoomIntegrationCard tenantId={tenantId} />
      <TeamsIntegrationCard tenantId={tenantId} />
      <WhatsAppIntegrationCard />
    </>
  );
}
