import { and, asc, eq, inArray } from 'drizzle-orm';
import { WHATSAPP_SETTINGS_KEY } from '../../../common/centre-settings.ts';
import { type Database, schema } from '../../../db/client.ts';
import { readSettings } from '../centre-settings.ts';
import type { Family } from './audience.ts';
import { dialledNumber } from './whatsapp-gateway.ts';

const { emailLog } = schema;

type Addressed = Pick<Family, 'email' | 'phone'>;

/** As they are written in the log. */
export const addressesOf = ({ email, phone }: Addressed) =>
  [email?.trim(), dialledNumber(phone ?? '')].filter((address): address is string => Boolean(address));

/** The recipients whose last message about any of the records wasn't the one with this subject. */
export async function findUnreached(
  db: Database,
  tenantId: string,
  { type, ids }: { type: string; ids: string[] },
  recipients: Family[],
  subject: string,
) {
  const sent = await db
    .select({ address: emailLog.toAddress, subject: emailLog.subject })
    .from(emailLog)
    .where(
      and(
        eq(emailLog.tenantId, tenantId),
        eq(emailLog.referenceType, type),
        inArray(emailLog.referenceId, ids),
        eq(emailLog.status, 'sent'),
      ),
    )
    .orderBy(asc(emailLog.sentAt));
  return recipients.filter(recipient => {
    const addresses = addressesOf(recipient);
    return sent.findLast(({ address }) => addresses.includes(address))?.subject !== subject;
  });
}

/** The recipients with an email address or, if the centre has switched WhatsApp on, a phone. */
export async function findReachable(db: Database, tenantId: string, recipients: Family[]) {
  const { enabled } = await readSettings(db, tenantId, WHATSAPP_SETTINGS_KEY);
  return recipients.filter(
    ({ email, phone }) => addressesOf({ email, phone: enabled ? phone : null }).length > 0,
  );
}
