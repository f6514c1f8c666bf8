import { and, eq } from 'drizzle-orm';
import { now } from '../../../common/clock.ts';
import { type Database, getDb, schema } from '../../../db/client.ts';
import { recordActivity } from '../activity.ts';
import { lockGroups, seatedIn } from '../enrolment/seats.ts';
import { codedError } from '../handlers.ts';
import { requirePermission } from '../identity/permissions.ts';
import type { SessionContext } from '../identity/session.ts';
import { assertTenantOwns } from '../identity/tenant.ts';
import { sendBookingConfirmationEmail } from '../mail/booking-confirmation.ts';
import { MANAGING_ROLES, notifyByRoles } from '../notifications/inbox.ts';
import { refused } from '../reasons.ts';
import { referredBy } from '../rows.ts';
import { matchOrCreateStudent } from '../students/match.ts';
import type { KnownStudent } from '../students/same-child.ts';
import { together } from '../together.ts';
import { buildPublicCancelUrl } from './cancellation.ts';
import { aboutRequest, asStudent, changeRequest, lockRequest } from './requests.ts';
import { bookSeat, disableGroupIfFull } from './seat.ts';
import { generateCancelToken } from './tokens.ts';

const { bookingRequests: requests, subjects, subscriptions, tenants } = schema;

type Approved = Awaited<ReturnType<typeof approve>>;

export interface Decision {
  id: string;
  note?: string | null;
}

export interface Approval extends Decision {
  resumes?: boolean;
  /**
   * Whoever knows a child's name and her mother's phone can book for her with an address of his own. Stored, it gets
   * her lesson links: with `ask` the approval is refused until somebody has said whose it is.
   */
  address?: 'ask' | 'store' | 'leave';
}

/** What a decision of staff leaves on the request. */
export const reviewBy = ({ user }: SessionContext, note?: string | null) => ({
  reviewedBy: user.id,
  reviewedAt: now(),
  reviewNote: note ?? null,
});

export async function approveRequest(ctx: SessionContext, approval: Approval) {
  const approved = await getDb().transaction(db => approve(db, ctx, approval));
  const { request, studentId, enrolment, cancelToken } = approved;
  const { studentName } = request;
  const groupName = approved.groupName ?? 'a group';

  const [confirmationEmailSent] = await Promise.all([
    mailConfirmation(ctx, approved),
    recordActivity(
      ctx,
      'booking_request.approve',
      `Approved booking request from ${studentName}`,
      aboutRequest(request),
    ),
    notifyByRoles(request.tenantId, MANAGING_ROLES, {
      type: 'booking_request',
      title: 'Booking approved',
      body: `${studentName} enrolled in ${groupName}`,
      i18nKey: 'notifications.events.subscription_created',
      i18nParams: { studentName, groupName },
      link: '/bookings',
    }),
  ]);
  return {
    ok: true,
    studentId,
    subscriptionId: enrolment?.id ?? null,
    attendanceCode: enrolment?.attendanceCode ?? null,
    cancelToken,
    confirmationEmailSent,
  };
}

async function approve(transaction: Database, ctx: SessionContext, { id, note, resumes, address }: Approval) {
  const [, request] = await together(
    () => requirePermission(ctx, 'booking_requests.approve', transaction),
    () => lockRequest(transaction, eq(requests.id, id)),
  );
  assertTenantOwns(ctx, request, 'Booking request');
  // An approval whose answer was lost has its seat, but the family has no code yet.
  const isResumed = resumes === true && request.status === 'approved' && request.reviewedBy === ctx.user.id;
  if (request.status !== 'pending' && !isResumed)
    throw refused('request_decided', 'Booking request already processed');

  const { requestedGroupId: groupId } = request;
  const email = address === 'leave' ? null : request.parentEmail;
  const [[group], child] = await together(
    () => (groupId ? lockGroups(transaction, ctx, [groupId]) : []),
    () => matchOrCreateStudent(transaction, ctx, { ...asStudent(request), email }),
  );
  const review = reviewBy(ctx, note);
  const enrolment = groupId ? await enrol(transaction, ctx, { groupId, child, at: review.reviewedAt }) : null;
  if (address === 'ask' && child.gained.includes('email'))
    throw codedError('ADDRESS_UNCONFIRMED', 'Nobody has said whose address this is', {
      name: child.student.fullName,
      email,
    });
  const cancelToken = request.cancelToken || generateCancelToken();
  await together(
    () => groupId && disableGroupIfFull(transaction, ctx, groupId),
    // The seat is found again by the instant of its approval: one that is resumed keeps it.
    () => changeRequest(transaction, ctx, id, { status: 'approved', ...(!isResumed && review), cancelToken }),
  );
  return { request, email, studentId: child.student.id, enrolment, cancelToken, groupName: group?.name };
}

/** A child whom staff have enrolled meanwhile keeps that seat, even if it was the last. */
async function enrol(
  transaction: Database,
  ctx: SessionContext,
  booking: { groupId: string; child: KnownStudent; at: Date },
) {
  const [seated] = await transaction
    .select()
    .from(subscriptions)
    .where(and(seatedIn(ctx, booking.groupId), eq(subscriptions.studentId, booking.child.student.id)));
  const groupGone = (isPutAway?: boolean) =>
    refused(isPutAway ? 'group_takes_nobody' : 'group_not_found', 'Requested group no longer exists');
  return seated ?? bookSeat(transaction, ctx, { ...booking, groupGone });
}

/** Whether the mail went out; null when none is due. It never fails the approval. */
async function mailConfirmation(
  ctx: SessionContext,
  { request, email, enrolment, cancelToken, groupName }: Approved,
) {
  if (!email || !enrolment?.attendanceCode) return null;
  try {
    const [names] = await getDb()
      .select({ centerName: tenants.name, slug: tenants.slug, subjectName: subjects.name })
      .from(requests)
      .innerJoin(tenants, eq(tenants.id, requests.tenantId))
      .leftJoin(subjects, referredBy(ctx, subjects, requests.subjectId))
      .where(and(eq(requests.id, request.id), eq(requests.tenantId, request.tenantId)));
    await sendBookingConfirmationEmail({
      to: email,
      centerName: names?.centerName,
      studentName: request.studentName,
      subjectName: names?.subjectName,
      groupName,
      attendanceCode: enrolment.attendanceCode,
      cancelUrl: buildPublicCancelUrl(names?.slug ?? '', cancelToken),
      locale: request.locale === 'en' ? 'en' : 'ar',
    });
    return true;
  } catch (error) {
    console.error('[bookingRequests.approve] confirmation email failed:', (error as Error).message);
    return false;
  }
}
