import { index, pgTable, text, uniqueIndex } from 'drizzle-orm/pg-core';
import type { MeetingProvider } from './academic.ts';
import { createdAt, id, instant, updatedAt } from './columns.ts';
import { tenantId } from './tenant-columns.ts';

/** The `…Enc` columns are encrypted. */
export const meetingIntegrations = pgTable(
  'meeting_integrations',
  {
    id: id(),
    tenantId: tenantId(),
    provider: text().$type<MeetingProvider>().notNull(),
    accountId: text().notNull(),
    clientId: text(),
    clientSecretEnc: text(),
    webhookSecretEnc: text(),
    accessTokenEnc: text(),
    refreshTokenEnc: text(),
    accessTokenExpiresAt: instant(),
    status: text().$type<'active' | 'disconnected' | 'error'>().notNull().default('active'),
    subscriptionId: text(),
    subscriptionExpiresAt: instant(),
    lastError: text(),
    lastEventAt: instant(),
    createdAt: createdAt(),
    updatedAt: updatedAt(),
  },
  t => [
    uniqueIndex('uniq_meeting_integration_per_tenant_provider').on(t.tenantId, t.provider),
    index('idx_meeting_integrations_tenant').on(t.tenantId),
  ],
);
