import type { MeetingProvider } from '../db/schema/academic.ts';

const PATHS = { zoom: '/api/webhooks/zoom', teams: '/api/public/teams-webhook' };

/** The address at which the control service receives the provider's events about a centre's meetings. */
export const webhookUrl = (controlServiceUrl: string, provider: MeetingProvider, tenantId: string) =>
  `${controlServiceUrl}${PATHS[provider]}?tenant=${encodeURIComponent(tenantId)}`;
