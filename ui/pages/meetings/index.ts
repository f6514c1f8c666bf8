export { TeamsIntegrationCard } from './TeamsIntegrationCard.tsx';
export { ZoomIntegrationCard } from './ZoomIntegrationCard.tsx';
