import { and, eq } from 'drizzle-orm';
import { type Database, schema } from '../../../db/client.ts';
import type { Reference } from '../mail/send.ts';
import type { NotificationRecipient } from './notice.ts';
import { dialledNumber } from './whatsapp-gateway.ts';

const { emailLog } = schema;

type Addressed = Pick<NotificationRecipient, 'email' | 'phone'>;

/** As the log has them. */
export const addressesOf = ({ email, phone }: Addressed) =>
  [email?.trim(), dialledNumber(phone ?? '')].filter(address => address);

/** Those of the recipients whom no message about the record has reached under that subject. */
export async function findUnreached(
  db: Database,
  tenantId: string,
  { type, id }: Reference,
  recipients: NotificationRecipient[],
  subject: string,
) {
  const sent = await db
    .selectDistinct({ address: emailLog.toAddress })
    .from(emailLog)
    .where(
      and(
        eq(emailLog.tenantId, tenantId),
        eq(emailLog.referenceType, type),
        eq(emailLog.referenceId, id),
        eq(emailLog.status, 'sent'),
        eq(emailLog.subject, subject),
      ),
    );
  const reached = new Set(sent.map(({ address }) => address));
  return recipients.filter(recipient => !addressesOf(recipient).some(address => reached.has(address ?? '')));
}
