/*
 * Gives the host its operations on booking requests, registered under the name `bookingRequests`.
 * The operations written out here that need a permission check it before they touch the database.
 * Those that change a request then check that it belongs to the session's tenant, and write
 * through `changeRequest`. Submission, cancellation, approval and the waiting list are handed on
 * to the booking library.
 */
import { count, eq } from 'drizzle-orm';
import { now } from '../../common/clock.ts';
import { getDb, schema } from '../../db/client.ts';
import type { PaymentStatus } from '../../db/schema/bookings.ts';
import { recordActivity } from '../lib/activity.ts';
import {
  type Approval,
  approveRequest,
  awaitConfirmation,
  type Decision,
  reviewBy,
} from '../lib/booking/approval.ts';
import { cancelRequest, summarizeRequest } from '../lib/booking/cancellation.ts';
import {
  aboutRequest,
  assertOwnRequest,
  changeRequest,
  findUnmailed,
  listRequests,
  type SeenRequest,
  selectRequests,
} from '../lib/booking/requests.ts';
import { submitRequest } from '../lib/booking/submission.ts';
import { refuseUsedTransfer } from '../lib/booking/transfers.ts';
import { findWaiting } from '../lib/booking/waiting.ts';
import { requirePermission } from '../lib/identity/permissions.ts';
import type { SessionContext } from '../lib/identity/session.ts';
import { assertTenantOwns } from '../lib/identity/tenant.ts';
import { codedError } from '../lib/reasons.ts';
import { register } from '../lib/registry.ts';
import { ofTenant } from '../lib/rows.ts';

const { bookingRequests: requests } = schema;

/**
 * The type is gone at run time, so `updatePayment` compares the incoming status with this list,
 * and also prints it in the error message.
 */
const ALLOWED_PAYMENT_STATUSES: PaymentStatus[] = [
  'pending',
  'submitted',
  'confirmed',
  'rejected',
  'not_required',
];

interface PaymentDecision extends Decision {
  status: PaymentStatus;
  seen?: SeenRequest;
  /** `ask` refuses to confirm a transfer that was confirmed for another request. Only the screen sends it. */
  transfer?: 'ask';
}

/** Reading needs a permission too, since requests contain cancel tokens and prepaid codes. */
export const bookingRequestOperations = {
  create: submitRequest,
  getByCancelToken: ({ token }: { token: string }) => summarizeRequest(token),
  cancel: cancelRequest,

  // The default `{}` lets a caller leave out the filter altogether; `pending` is then undefined.
  async list(ctx: SessionContext, { pending }: { pending?: boolean } = {}) {
    await requirePermission(ctx, 'booking_requests.view');
    return listRequests(ctx, pending);
  },

  async countByStatus(ctx: SessionContext) {
    await requirePermission(ctx, 'booking_requests.view');
    // Grouping gives rows only for statuses that occur. Three rejected requests and nothing else
    // give one row, with status `rejected` and count 3, so a caller must read a missing status as
    // zero.
    return getDb()
      .select({ status: requests.status, count: count() })
      .from(requests)
      .where(ofTenant(ctx, requests))
      .groupBy(requests.status);
  },

  /** How many families wait for a seat in the group. Needs no permission: whoever makes a seat free has to know. */
  countWaiting: async (ctx: SessionContext, groupId: string) =>
    (await findWaiting(getDb(), ctx, groupId)).length,

  /** Includes the receipt's photo, unless `proof` is false. */
  async get(ctx: SessionContext, input: string | { id: string; proof?: false }) {
    await requirePermission(ctx, 'booking_requests.view');
    // A bare id is short for `{ id }`. `proof` is then undefined, not false, so the photo is
    // loaded.
    const { id, proof } = typeof input === 'string' ? { id: input } : input;
    const one = eq(requests.id, id);
    // The three reads run side by side. With `proof: false` an empty array takes the place of the
    // photo query, which leaves `photo` undefined.
    const [[listed], [photo], unmailed] = await Promise.all([
      selectRequests(getDb(), ctx).where(one),
      proof === false
        ? []
        : getDb().select({ paymentProofUrl: requests.paymentProofUrl }).from(requests).where(one),
      findUnmailed(ctx, id),
    ]);
    if (!listed) return null;
    // The photo query filters by id alone, so this check has to come before anything is returned.
    assertTenantOwns(ctx, listed, 'Booking request');
    // The photo is null both when none is stored and when the caller declined it.
    return { ...listed, paymentProofUrl: photo?.paymentProofUrl ?? null, lacksMail: unmailed.has(id) };
  },

  approve: (ctx: SessionContext, approval: Approval) => approveRequest(ctx, approval),
  awaitConfirmation: (_: SessionContext, id: string) => awaitConfirmation(id),

  async reject(ctx: SessionContext, { id, note, seen }: Decision & { seen?: SeenRequest }) {
    await requirePermission(ctx, 'booking_requests.reject');
    await assertOwnRequest(getDb(), ctx, id);
    const rejected = { status: 'rejected', ...reviewBy(ctx, note) } as const;
    // The activity below needs the student's name from the returned request. If the change throws,
    // no activity is recorded.
    const request = await changeRequest(getDb(), ctx, id, rejected, seen);
    const description = `Rejected booking request from ${request.studentName}`;
    await recordActivity(ctx, 'booking_request.reject', description, aboutRequest(request));
    return { ok: true };
  },

  async updatePayment(ctx: SessionContext, { id, status, note, seen, transfer }: PaymentDecision) {
    await requirePermission(ctx, 'bookings.edit');
    await assertOwnRequest(getDb(), ctx, id);
    if (!ALLOWED_PAYMENT_STATUSES.includes(status)) {
      const message = `Invalid payment status "${status}". Expected one of: ${ALLOWED_PAYMENT_STATUSES.join(', ')}`;
      throw codedError('INVALID_PAYMENT_STATUS', message);
    }
    // Runs before the write, so a refusal leaves the payment as it was. Other statuses skip it,
    // even with `ask`.
    if (status === 'confirmed' && transfer === 'ask') await refuseUsedTransfer(ctx, id);
    // A missing note becomes null rather than undefined. Only `confirmed` takes the present time;
    // the other four statuses pass undefined.
    const payment = {
      paymentStatus: status,
      paymentNote: note ?? null,
      paymentConfirmedAt: status === 'confirmed' ? now() : undefined,
    };
    return changeRequest(getDb(), ctx, id, payment, seen);
  },
};

export function registerBookingRequestsHandlers() {
  register('bookingRequests', bookingRequestOperations, ['getByCancelToken', 'create', 'cancel']);
}
