import { and, desc, eq, gt, inArray, ne, sql } from 'drizzle-orm';
import { DAY_MS } from '../../../common/day.ts';
import { digitsOnly, normalizePhone } from '../../../common/phone.ts';
import { getDb, schema } from '../../../db/client.ts';
import type { SessionContext } from '../identity/session.ts';
import { codedError } from '../reasons.ts';
import { ofTenant } from '../rows.ts';
import { endingOf } from '../students/same-child.ts';

const { bookingRequests: requests } = schema;
const { studentName, studentPhone, parentPhone, paymentReference, createdAt } = requests;

/** Some families type only the last five digits of a transfer's number. */
const FEWEST_DIGITS = 5;

/** Refuses a payment whose receipt was passed on by a neighbour, or sent for another month before. */
export async function refuseUsedTransfer(ctx: SessionContext, id: string) {
  const select = () =>
    getDb().select({ studentName, studentPhone, parentPhone, paymentReference, createdAt }).from(requests);
  const [own] = await select().where(and(ofTenant(ctx, requests), eq(requests.id, id)));
  const number = own && transferOf(own);
  if (!number) return;

  const confirmed = await select()
    .where(
      and(
        ofTenant(ctx, requests),
        ne(requests.id, id),
        eq(requests.paymentStatus, 'confirmed'),
        inArray(requests.status, ['pending', 'approved']),
        sql`${requests.paymentMethod} is distinct from 'booking_code'`,
        gt(createdAt, sql`now() - interval '60 days'`),
        sql`right(${endingOf(paymentReference)}, ${FEWEST_DIGITS}) = ${number.slice(-FEWEST_DIGITS)}`,
      ),
    )
    .orderBy(desc(createdAt));
  const isSame = (other: string) => number.endsWith(other) || other.endsWith(number);
  const used = confirmed
    .filter(transferOf)
    .find(other => isSame(transferOf(other)) && !isOneFamilysDay(own, other));
  if (used)
    throw codedError('TRANSFER_UNCONFIRMED', 'Another confirmed payment has this reference', {
      name: used.studentName,
      createdAt: used.createdAt,
    });
}

type Payment = Pick<
  typeof requests.$inferSelect,
  'studentPhone' | 'parentPhone' | 'paymentReference' | 'createdAt'
>;

/** Empty if the family typed something else, often the phone number from which it has paid. */
function transferOf({ paymentReference }: Payment) {
  const digits = digitsOnly(paymentReference ?? '');
  const isMobile = /^(0|(00)?20)1[0125]\d{8}$/.test(digits);
  return digits.length < FEWEST_DIGITS || isMobile ? '' : digits;
}

/** One transfer can pay for brothers, or for several subjects. */
function isOneFamilysDay(one: Payment, other: Payment) {
  const phonesOf = ({ parentPhone, studentPhone }: Payment) =>
    [parentPhone, studentPhone].map(phone => normalizePhone(phone)).filter(Boolean);
  const phones = phonesOf(one);
  const isOneDay = Math.abs(+one.createdAt - +other.createdAt) < DAY_MS;
  return isOneDay && phonesOf(other).some(phone => phones.includes(phone));
}
