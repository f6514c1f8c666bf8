import { and, eq, type SQL } from 'drizzle-orm';
import type { PgColumn } from 'drizzle-orm/pg-core';
import { type Database, schema } from '../../../db/client.ts';
import type { Reference } from '../mail/send.ts';
import type { NotificationRecipient } from './notice.ts';
import { dialledNumber } from './whatsapp-gateway.ts';

const { emailLog } = schema;

/** The log's rows of messages about a record that have gone out. Both ids may be another statement's columns. */
export const sentAbout = (tenantId: string | PgColumn, type: string, id: string | SQL) =>
  and(
    eq(emailLog.tenantId, tenantId),
    eq(emailLog.referenceType, type),
    eq(emailLog.referenceId, id),
    eq(emailLog.status, 'sent'),
  );

/** Those of the recipients whom no message about the record has reached; with a `subject`, none under that one. */
export async function findUnreached(
  db: Database,
  tenantId: string,
  { type, id }: Reference,
  recipients: NotificationRecipient[],
  subject?: string,
) {
  const sent = await db
    .selectDistinct({ address: emailLog.toAddress })
    .from(emailLog)
    .where(and(sentAbout(tenantId, type, id), subject ? eq(emailLog.subject, subject) : undefined));
  const reached = new Set(sent.map(({ address }) => address));
  return recipients.filter(
    ({ email, phone }) => !reached.has(email?.trim() ?? '') && !reached.has(dialledNumber(phone ?? '') ?? ''),
  );
}
