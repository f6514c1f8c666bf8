import { WhatsAppIntegrationCard } from './WhatsAppIntegrationCard.tsx';

export function IntegrationsTab() {
  return <WhatsAppIntegrationCard />;
}
