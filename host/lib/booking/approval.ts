import { and, eq } from 'drizzle-orm';
import { now } from '../../../common/clock.ts';
import { weeklyPlaces } from '../../../common/schedule.ts';
import { type Database, getDb, schema } from '../../../db/client.ts';
import type { Group, Student } from '../../../db/schema/index.ts';
import { recordActivity } from '../activity.ts';
import { branchOfGroup } from '../branches.ts';
import { countSeated, lockGroups, seatedIn } from '../enrolment/seats.ts';
import { refuseSecondSeat } from '../enrolment/second-seat.ts';
import { requirePermission } from '../identity/permissions.ts';
import type { SessionContext } from '../identity/session.ts';
import { assertTenantOwns } from '../identity/tenant.ts';
import { sendBookingConfirmationEmail } from '../mail/booking-confirmation.ts';
import { MANAGING_ROLES, notifyByRoles } from '../notifications/inbox.ts';
import { codedError, type Reason, refused } from '../reasons.ts';
import { referredBy } from '../rows.ts';
import { matchOrCreateStudent } from '../students/match.ts';
import { together } from '../together.ts';
import { finishBeforeEnd } from '../under-way.ts';
import { buildPublicCancelUrl } from './cancellation.ts';
import {
  aboutRequest,
  asStudent,
  changeRequest,
  lockRequest,
  REFERENCE_TYPE,
  type RequestRow,
} from './requests.ts';
import { bookSeat, disableGroupIfFull } from './seat.ts';
import { generateCancelToken } from './tokens.ts';
import { leaveOutSeated, readPending } from './waiting.ts';

const { bookingRequests: requests, branches, groups, semesters, subjects, subscriptions, tenants } = schema;

type Approved = Awaited<ReturnType<typeof approve>>;

export interface Decision {
  id: string;
  note?: string | null;
}

export type Approval = Decision & ApprovalAnswers;

/** Only the screen sends these. Without them, the approval is never refused with a question to staff. */
export interface ApprovalAnswers {
  /**
   * A stranger who knows the child's name and phone can book with his own email address. If it is stored with the
   * student, the stranger gets the lesson links. So `ask` refuses the approval until staff choose `store` or `leave`.
   */
  address?: 'ask' | 'store' | 'leave';
  /**
   * If the booking may be for one of several known students, `ask` refuses the approval until staff choose: the id of a
   * student, or `new`, which is the default.
   */
  child?: 'ask' | 'new' | (string & {});
  /**
   * If it is given, the approval is refused when it would give the child a second seat in the subject, unless his other
   * groups are all among these.
   */
  alsoIn?: string[];
  /** `ask` refuses the approval if more older requests wait for the group than seats would remain. */
  earlier?: 'ask';
  /** `ask` refuses the approval if the payment was rejected, mostly by a colleague after the page was loaded. */
  rejectedPayment?: 'ask';
  /** Answers once the approval is stored, and `awaitConfirmation` after the mail. */
  withoutWaiting?: boolean;
}

/** The mails to the families of approved requests, by the request's id, until their outcome has been returned. */
const confirmations = new Map<string, ReturnType<typeof mailConfirmation>>();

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

  confirmations.set(request.id, finishBeforeEnd(mailConfirmation(ctx, approved)));
  await Promise.all([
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
    groupId: enrolment?.groupId ?? null,
    subscriptionId: enrolment?.id ?? null,
    attendanceCode: enrolment?.attendanceCode ?? null,
    cancelToken,
    confirmationEmailSent: approval.withoutWaiting ? null : await awaitConfirmation(request.id),
  };
}

/** Returns whether the mail was sent, or null if none is needed. Can be asked only once. */
export async function awaitConfirmation(requestId: string) {
  const mailed = confirmations.get(requestId);
  if (!mailed) throw refused('gone', 'No confirmation is being sent');
  return mailed.finally(() => confirmations.delete(requestId));
}

async function approve(transaction: Database, ctx: SessionContext, approval: Approval) {
  const { id, note, address, child = 'new', alsoIn, earlier, rejectedPayment } = approval;
  const [, request] = await together(
    () => requirePermission(ctx, 'booking_requests.approve', transaction),
    () => lockRequest(transaction, eq(requests.id, id)),
  );
  assertTenantOwns(ctx, request, 'Booking request');
  if (request.status !== 'pending') throw refused('request_decided', 'Booking request already processed');
  if (rejectedPayment === 'ask' && request.paymentStatus === 'rejected')
    throw codedError('PAYMENT_REJECTED', 'Nobody has said that the request counts without its payment');

  const { requestedGroupId: groupId } = request;
  const email = address === 'leave' ? null : request.parentEmail;
  const [[group], { student, gained }] = await together(
    () => (groupId ? lockGroups(transaction, ctx, [groupId]) : []),
    () =>
      matchOrCreateStudent(
        transaction,
        ctx,
        { ...asStudent(request), email },
        inDoubt => (child === 'new' ? undefined : childAmong(inDoubt, child)),
        groupId,
        address !== 'leave', // a stranger's request would also have a stranger's phone
      ),
  );
  const enrolment = groupId
    ? await enrol(transaction, ctx, { id, studentId: student.id, groupId }, alsoIn)
    : null;
  // Not for a child who has sat there before: he takes no seat from anybody.
  if (earlier === 'ask' && group && enrolment?.id === id)
    await refuseOvertaking(transaction, ctx, request, group);
  if (address === 'ask' && gained.includes('email'))
    throw codedError('ADDRESS_UNCONFIRMED', 'Nobody has said whose address this is', {
      name: student.fullName,
      email,
    });
  const cancelToken = request.cancelToken || generateCancelToken();
  await together(
    () => groupId && disableGroupIfFull(transaction, ctx, groupId),
    () => changeRequest(transaction, ctx, id, { status: 'approved', ...reviewBy(ctx, note), cancelToken }),
  );
  return { request, email, studentId: student.id, enrolment, cancelToken, groupName: group?.name };
}

/**
 * Requests take no seats, and their list begins with the newest: who works from the top would give the last seats to
 * those who asked last.
 */
async function refuseOvertaking(
  transaction: Database,
  ctx: SessionContext,
  { createdAt }: Pick<RequestRow, 'createdAt'>,
  { id, capacity }: Group,
) {
  if (!capacity) return;
  const [taken, older] = await together(
    () => countSeated(transaction, ctx, id),
    () => readPending(transaction, ctx, id, createdAt),
  );
  const left = capacity - taken;
  // Below 0, it is a member's extra seat, which nobody else would get.
  if (left < 0 || older.length <= left) return;
  const waiting = await leaveOutSeated(transaction, ctx, id, older);
  if (waiting.length > left)
    throw codedError('EARLIER_UNCONFIRMED', 'Earlier requests wait for this group', {
      count: waiting.length,
      seats: left,
      names: waiting.slice(0, 3).map(({ studentName }) => studentName),
    });
}

function childAmong(inDoubt: Student[], id: string) {
  const chosen = inDoubt.find(student => student.id === id);
  if (chosen) return chosen;
  const children = inDoubt.map(({ id, fullName, grade, faculty, academicYear, phone, parentPhone }) => ({
    id,
    fullName,
    grade,
    faculty,
    academicYear,
    phone,
    parentPhone,
  }));
  throw codedError('CHILD_UNCONFIRMED', 'Nobody has said who this child is', children);
}

/** If staff have enrolled the student meanwhile, he keeps that seat, even in a full group. */
async function enrol(
  transaction: Database,
  ctx: SessionContext,
  booking: { id: string; groupId: string; studentId: string },
  alsoIn?: string[],
) {
  const [seated] = await transaction
    .select()
    .from(subscriptions)
    .where(and(seatedIn(ctx, booking.groupId), eq(subscriptions.studentId, booking.studentId)));
  const groupGone = (reason: Reason = 'group_not_found') =>
    refused(reason, 'Requested group no longer exists');
  if (seated) return seated;
  // The seat first: whoever gets none in a full group isn't asked.
  const [booked] = await together(
    () => bookSeat(transaction, ctx, { ...booking, groupGone }),
    () => refuseSecondSeat(transaction, ctx, booking, alsoIn),
  );
  return booked;
}

/** Never throws: the approval is stored already. */
async function mailConfirmation(
  ctx: SessionContext,
  { request, email, enrolment, cancelToken, groupName }: Approved,
) {
  if (!email || !enrolment?.attendanceCode) return null;
  try {
    const [names] = await getDb()
      .select({
        centerName: tenants.name,
        slug: tenants.slug,
        subjectName: subjects.name,
        branchName: branches.name,
        group: {
          scheduleJson: groups.scheduleJson,
          hybridDaySettings: groups.hybridDaySettings,
          deliveryMode: groups.deliveryMode,
        },
        semester: { startDate: semesters.startDate, endDate: semesters.endDate },
      })
      .from(requests)
      .innerJoin(tenants, eq(tenants.id, requests.tenantId))
      .leftJoin(subjects, referredBy(ctx, subjects, requests.subjectId))
      .leftJoin(groups, referredBy(ctx, groups, requests.requestedGroupId))
      .leftJoin(branches, branchOfGroup(getDb(), ctx))
      .leftJoin(semesters, referredBy(ctx, semesters, groups.semesterId))
      .where(and(eq(requests.id, request.id), eq(requests.tenantId, request.tenantId)));
    await sendBookingConfirmationEmail({
      to: email,
      reference: { type: REFERENCE_TYPE, id: request.id },
      centerName: names?.centerName,
      studentName: request.studentName,
      subjectName: names?.subjectName,
      groupName,
      branchName: names?.branchName,
      week: weeklyPlaces(names?.group ?? {}),
      semester: names?.semester,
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
