import { and, eq, inArray } from 'drizzle-orm';
import { cancelLink } from '../../../common/cancel-link.ts';
import { now } from '../../../common/clock.ts';
import { todayUtc } from '../../../common/day.ts';
import { type Database, getDb, schema } from '../../../db/client.ts';
import { addressSetting } from '../../settings.ts';
import { recordSystemActivity } from '../activity.ts';
import { freeingSeats, seatedIn } from '../enrolment/seats.ts';
import { requireTenant } from '../identity/tenant.ts';
import { CANCEL_WINDOW_HOURS } from '../mail/booking-confirmation.ts';
import { codedError, refused } from '../reasons.ts';
import { ofTenant } from '../rows.ts';
import { findKnownStudent } from '../students/same-child.ts';
import {
  aboutRequest,
  asStudent,
  changeRequest,
  lockRequest,
  type RequestRow,
  selectRequests,
} from './requests.ts';
import { findSeatsOf } from './seat.ts';

const { bookingRequests: requests, subscriptions } = schema;

export type BookingSummary = Awaited<ReturnType<typeof summarizeRequest>>;

/** The token of a cancel link. Older pages send the request's id and the parent's phone instead. */
type CancelProof = Partial<Record<'token' | 'id' | 'parentPhone', string>>;

export const buildPublicCancelUrl = (slug: string, token: string) =>
  cancelLink(addressSetting('PUBLIC_APP_BASE_URL'), token, slug);

const withToken = (token: string) =>
  and(eq(requests.tenantId, requireTenant()), eq(requests.cancelToken, String(token)));

const cancelDeadline = ({ reviewedAt }: RequestRow) =>
  reviewedAt && new Date(reviewedAt.getTime() + CANCEL_WINDOW_HOURS * 3_600_000);

const isWindowExpired = (request: RequestRow) => +now() > Number(cancelDeadline(request) ?? Infinity);

function maskPhone(phone: string) {
  const shown = phone.trim();
  return shown.length <= 4 ? shown : '•'.repeat(Math.max(3, shown.length - 4)) + shown.slice(-4);
}

/** Anybody with the link can read this, so it contains no payment data and not the whole phone number. */
export async function summarizeRequest(token: string) {
  if (!token) throw refused('cancel_token_not_found', 'Token is required');
  const which = withToken(token);
  const [request] = await selectRequests(getDb(), null).where(which);
  if (!request) throw codedError('CANCEL_TOKEN_NOT_FOUND', 'Cancel link not found or expired');
  return {
    id: request.id,
    studentName: request.studentName,
    parentPhoneMasked: maskPhone(request.parentPhone),
    status: request.status,
    reviewedAt: request.reviewedAt?.toJSON() ?? null,
    createdAt: request.createdAt.toJSON(),
    subject: request.subject?.name ?? null,
    group: request.group?.name ?? null,
    cancelDeadline: cancelDeadline(request)?.toJSON() ?? null,
    windowExpired: isWindowExpired(request),
    alreadyCancelled: request.status === 'cancelled',
    /** The booking was paid with a prepaid code, which stays used after a cancellation. */
    losesCode: request.status === 'approved' && request.paymentMethod === 'booking_code',
  };
}

export async function cancelRequest(proof: CancelProof): Promise<{ ok: true; alreadyCancelled?: true }> {
  requireTenant();
  const cancelled = await getDb().transaction(async db => {
    const request = await lockProvenRequest(db, proof);
    if (request.status === 'cancelled') return null;
    assertCancellable(request);
    await changeRequest(db, null, request.id, { status: 'cancelled' });
    if (request.status === 'approved') await endSeats(db, request);
    return request;
  });
  if (!cancelled) return { ok: true, alreadyCancelled: true };

  const { studentName } = cancelled;
  await recordSystemActivity(
    'booking_request.cancel_by_parent',
    `Booking cancelled by parent: ${studentName}`,
    {
      ...aboutRequest(cancelled),
      userName: studentName,
    },
  );
  return { ok: true };
}

async function lockProvenRequest(transaction: Database, { token, id, parentPhone }: CancelProof) {
  const byId = id && parentPhone && and(ofTenant(null, requests), eq(requests.id, id));
  const which = token ? withToken(token) : byId;
  if (!which) throw refused('cancel_token_not_found', 'Cancel token or (id + parentPhone) is required');
  const request = await lockRequest(transaction, which);
  if (!request) throw refused('gone', 'Request not found');
  if (!token && request.parentPhone !== parentPhone)
    throw refused('booking_phone_differs', 'Parent phone does not match');
  return request;
}

function assertCancellable(request: RequestRow) {
  if (request.status === 'pending') return;
  if (request.status !== 'approved') {
    throw codedError('CANNOT_CANCEL_STATUS', `Cannot cancel a request with status: ${request.status}`);
  }
  if (isWindowExpired(request)) {
    throw codedError(
      'WINDOW_EXPIRED',
      'The 24-hour cancellation window has passed. Contact the center to cancel.',
    );
  }
}

async function endSeats(transaction: Database, request: RequestRow) {
  const own = await findSeatsOf(transaction, null, request).for('update');
  const seats = own.length ? own : await findEarlierSeats(transaction, request);
  const ids = seats.map(({ id }) => id);
  const groupIds = seats.map(({ groupId }) => groupId);
  // With a reason, the teacher is paid for the seat's days only, as after a transfer. The month counts if the child sat there
  // before this booking, or if a prepaid code paid it, which stays used.
  const isTakenBack = own.length > 0 && request.paymentMethod !== 'booking_code';
  const transferReason = isTakenBack ? 'Taken back by the family' : null;
  await freeingSeats(transaction, null, groupIds, () =>
    transaction
      .update(subscriptions)
      .set({ status: 'cancelled', endDate: todayUtc(), transferReason })
      .where(and(inArray(subscriptions.id, ids), ofTenant(null, subscriptions))),
  );
}

/** If the student was in the group before the approval, the seat doesn't have the request's id. */
async function findEarlierSeats(transaction: Database, request: RequestRow) {
  const { requestedGroupId: groupId } = request;
  if (!groupId) return [];
  const { known, inDoubt } = await findKnownStudent(transaction, null, asStudent(request), groupId);
  const ids = [...known, ...inDoubt].map(({ id }) => id);
  const seats = await transaction
    .select()
    .from(subscriptions)
    .where(and(seatedIn(null, groupId), inArray(subscriptions.studentId, ids)))
    .for('update');
  if (inDoubt.length && seats.length)
    throw refused('booking_of_several', 'Nobody can tell which child has the seat of this booking');
  return seats;
}
