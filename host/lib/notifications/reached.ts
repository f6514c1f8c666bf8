import { and, asc, eq } from 'drizzle-orm';
import { type Database, schema } from '../../../db/client.ts';
import type { Reference } from '../mail/send.ts';
import type { NotificationRecipient } from './notice.ts';
import { dialledNumber } from './whatsapp-gateway.ts';

const { emailLog } = schema;

type Addressed = Pick<NotificationRecipient, 'email' | 'phone'>;

/** As the log has them. */
export const addressesOf = ({ email, phone }: Addressed) =>
  [email?.trim(), dialledNumber(phone ?? '')].filter(address => address);

/** Those of the recipients whom the last message about the record did not reach under that subject, or none did. */
export async function findUnreached(
  db: Database,
  tenantId: string,
  { type, id }: Reference,
  recipients: NotificationRecipient[],
  subject: string,
) {
  const sent = await db
    .select({ address: emailLog.toAddress, subject: emailLog.subject })
    .from(emailLog)
    .where(
      and(
        eq(emailLog.tenantId, tenantId),
        eq(emailLog.referenceType, type),
        eq(emailLog.referenceId, id),
        eq(emailLog.status, 'sent'),
      ),
    )
    .orderBy(asc(emailLog.sentAt));
  return recipients.filter(recipient => {
    const addresses = addressesOf(recipient);
    return sent.findLast(({ address }) => addresses.includes(address))?.subject !== subject;
  });
}
