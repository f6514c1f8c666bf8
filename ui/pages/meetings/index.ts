export { TeamsIntegrationCard } from './TeamsIntegrationCard.tsx';
export { isConnectedTo } from './useConnection.ts';
export { ZoomIntegrationCard } from './ZoomIntegrationCard.tsx';
