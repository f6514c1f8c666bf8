/*
 * Takes a family's booking from the raw input to a stored request. After the e-mail check and the
 * check for repeats, the way of paying decides: a prepaid code enrols the child and approves the
 * request at once, while anything else is stored for staff to decide on. Both ways insert through
 * `insertRequest` within a transaction, and tell staff only after it has ended, so that nobody
 * hears of a booking that was rolled back.
 */
import { randomUUID } from 'node:crypto';
import { now } from '../../../common/clock.ts';
import { type Database, getDb, schema } from '../../../db/client.ts';
import type { BookingRequest, Student } from '../../../db/schema/index.ts';
import { recordSystemActivity } from '../activity.ts';
import { lockGroups } from '../enrolment/seats.ts';
import { requireTenant } from '../identity/tenant.ts';
import { MANAGING_ROLES, notifyByRoles } from '../notifications/inbox.ts';
import { codedError, refused } from '../reasons.ts';
import { assertOwnReferences, fieldsOf } from '../rows.ts';
import { matchOrCreateStudent } from '../students/match.ts';
import { findLookalikes, type Identity } from '../students/same-child.ts';
import { isBookingOtpRequired, refuseRepeats, spendVerifiedToken } from './gates.ts';
import { claimUse, findUsableCode } from './prepaid-code.ts';
import { aboutRequest, asStudent, COLUMNS, type RequestRow } from './requests.ts';
import { bookSeat, disableGroupIfFull } from './seat.ts';
import { generateCancelToken } from './tokens.ts';

const { bookingRequests: requests, groups, subjects } = schema;
const GENDERS = ['male', 'female'] as const;
const NOTICE = { type: 'booking_request', link: '/booking-requests' } as const;

/**
 * What a family may fill in has to be named here or in `PAYMENT_FIELDS`. Columns such as `status`,
 * `reviewedAt` and `cancelToken` are in neither list, as a family mustn't approve its own request.
 */
const WISH_FIELDS = [
  'studentPhone',
  'studentGrade',
  'customAnswers',
  'locale',
  'subjectId',
  'requestedGroupId',
] as const;
const PAYMENT_FIELDS = [
  'paymentMethod',
  'paymentStatus',
  'paymentAmount',
  'paymentCurrency',
  'paymentReference',
  'paymentProofUrl',
  'paymentNote',
] as const;

export type BookingInput = Pick<BookingRequest, 'studentName' | 'parentPhone'> &
  Partial<Pick<BookingRequest, (typeof WISH_FIELDS | typeof PAYMENT_FIELDS)[number]>> &
  Partial<Record<'studentGender' | 'otpVerifiedToken' | 'verifiedEmail', string | null>>;

/** The last two are set if the booking was paid with a code, and so approved at once. */
export type Submitted = RequestRow & { autoApproved?: true; attendanceCode?: string | null };

/**
 * Both ways spread the whole wish into the row, so a field added in `readWish` is stored by both.
 */
type Wish = ReturnType<typeof readWish>;
type Payment = Pick<BookingInput, (typeof PAYMENT_FIELDS)[number]>;

export async function submitRequest(input: BookingInput): Promise<Submitted> {
  const tenantId = requireTenant();
  const db = getDb();
  const { otpVerifiedToken, verifiedEmail } = fieldsOf(input, ['otpVerifiedToken', 'verifiedEmail']);
  // Not in the transaction: a token is used up even if the booking fails.
  const parentEmail = (await isBookingOtpRequired(db, tenantId))
    ? await spendVerifiedToken(db, otpVerifiedToken, verifiedEmail)
    : null;

  const wish = readWish(input, tenantId, parentEmail);
  const payment = fieldsOf(input, PAYMENT_FIELDS);
  // Comes before the ways part, so that it holds for paid codes too.
  await refuseRepeats(db, wish);
  // With a code, only the reference is passed on. Any amount or status that was sent along is
  // dropped.
  return payment.paymentMethod === 'booking_code'
    ? bookWithCode(wish, payment.paymentReference)
    : queueForReview(wish, payment);
}

/**
 * Takes anything: a missing value becomes 'undefined', which matches no gender and no status.
 */
const lowered = (sent: unknown) => String(sent).trim().toLowerCase();

/**
 * Brings loose input into the form of the columns. ' Male ' becomes 'male' and an unknown gender
 * null, and any locale but 'en' becomes 'ar'. The ids use `||`, because an empty choice in a form
 * isn't an id and has to be stored as null.
 */
function readWish(input: BookingInput, tenantId: string, parentEmail: string | null) {
  const sent = fieldsOf(input, ['studentName', 'parentPhone', 'studentGender', ...WISH_FIELDS]);
  return {
    tenantId,
    parentEmail,
    studentName: sent.studentName,
    studentPhone: sent.studentPhone ?? null,
    parentPhone: sent.parentPhone,
    studentGrade: sent.studentGrade ?? null,
    studentGender: GENDERS.find(gender => gender === lowered(sent.studentGender)) ?? null,
    customAnswers: sent.customAnswers ?? {},
    locale: sent.locale === 'en' ? ('en' as const) : ('ar' as const),
    subjectId: sent.subjectId || null,
    requestedGroupId: sent.requestedGroupId || null,
  };
}

async function queueForReview(wish: Wish, payment: Payment) {
  // The status and the currency must come after the spread, or the values as sent would win.
  // 'Confirmed' is stored as 'submitted', and a missing status as 'pending'.
  const values = {
    ...wish,
    ...payment,
    // Only staff can confirm a payment.
    paymentStatus:
      lowered(payment.paymentStatus) === 'confirmed' ? 'submitted' : (payment.paymentStatus ?? 'pending'),
    paymentCurrency: payment.paymentCurrency ?? 'EGP',
  } as const;
  // Staff must be notified of every stored request. After a lost answer, only a transaction shows whether it was stored.
  const request = await getDb().transaction(db => insertRequest(db, values));

  const { studentName } = request;
  await Promise.all([
    recordSystemActivity('booking_request.create', `New booking request from ${studentName}`, {
      ...aboutRequest(request),
      userName: studentName,
    }),
    notifyByRoles(request.tenantId, MANAGING_ROLES, {
      ...NOTICE,
      title: 'New booking request',
      body: `${studentName} requested a booking`,
      i18nKey: 'notifications.events.booking_request_new',
      i18nParams: { studentName },
    }),
  ]);
  return request;
}

async function bookWithCode(wish: Wish, typedCode: unknown): Promise<Submitted> {
  // `code` is the stored spelling, not the typed one, so the request and the messages to staff
  // name the code as it was issued.
  const {
    id: codeId,
    code,
    groupId: codeGroupId,
  } = await findUsableCode(getDb(), typedCode, wish.requestedGroupId);
  // The family's wish goes first, and `findUsableCode` has made sure that it doesn't contradict
  // the code's group. If neither names a group, the request is still approved and the code
  // counted, but nobody is enrolled.
  const groupId = wish.requestedGroupId ?? codeGroupId;

  // One transaction, so that the code isn't used up if anything fails.
  const { answer, inDoubt } = await getDb().transaction(async db => {
    // Locked before the search for lookalikes and the count of seats, so that two bookings for the
    // group at the same moment can't both rely on what they read.
    if (groupId) await lockGroups(db, null, [groupId]);
    // The update keeps the code's row locked until the transaction ends. Another booking with the
    // same code waits here, and then sees the new count.
    await claimUse(db, codeId);
    const { student, inDoubt } = await matchOrCreateStudent(db, null, asStudent(wish));
    if (groupId) await refuseLookalike(db, groupId, asStudent(wish), student);
    // Made here rather than by the insert, because the enrolment comes first and must have the
    // same id. Cancelling and transfers find the booking's seat by it.
    const [id, bookedAt] = [randomUUID(), now()];
    const attendanceCode = groupId && (await enrol(db, { id, studentId: student.id, groupId }));
    const request = await insertRequest(db, {
      ...wish,
      id,
      requestedGroupId: groupId,
      status: 'approved',
      reviewedAt: bookedAt,
      paymentMethod: 'booking_code',
      paymentStatus: 'confirmed',
      paymentReference: code,
      paymentConfirmedAt: bookedAt,
      cancelToken: generateCancelToken(),
    });
    // `inDoubt` is returned beside the answer, not in it: the names of other students are for
    // staff, not for the family.
    return { answer: { ...request, attendanceCode, autoApproved: true as const }, inDoubt };
  });

  await reportCodeBooking(answer, code, inDoubt);
  return answer;
}

/**
 * If the child is in the group under another spelling of his name, or with his other parent's phone, the family would pay
 * for a second seat.
 */
async function refuseLookalike(db: Database, groupId: string, child: Identity, student: Student) {
  // The matched student himself doesn't count. If he is already in the group, `bookSeat` refuses
  // with its own error.
  const lookalikes = await findLookalikes(db, null, child, groupId);
  if (lookalikes.some(({ id }) => id !== student.id))
    throw refused('booking_by_phone', 'Somebody in this group may be the same child');
}

/**
 * The reason given to `groupGone` is ignored, so the family gets the same answer for an archived,
 * a past and a missing group. The group is closed after the seat is taken, since the count must
 * include it: with a capacity of 10, the tenth booking closes the group.
 */
async function enrol(transaction: Database, seat: Omit<Parameters<typeof bookSeat>[2], 'groupGone'>) {
  const groupGone = () => codedError('GROUP_NOT_FOUND', 'Group not found.');
  const { attendanceCode } = await bookSeat(transaction, null, { ...seat, groupGone });
  await disableGroupIfFull(transaction, null, seat.groupId);
  return attendanceCode;
}

/** The child was added as a new student. If he may be one of those `inDoubt`, staff are asked to check that. */
function reportCodeBooking(request: RequestRow, code: string, inDoubt: Student[]) {
  const { studentName } = request;
  // Two records can have the same name, which is listed once. If nobody is in doubt, `others` is
  // empty, and both the extra sentence and the ending of the key drop out.
  const others = [...new Set(inDoubt.map(({ fullName }) => fullName))].join(' / ');
  return Promise.all([
    recordSystemActivity(
      'booking_request.auto_approve',
      `Auto-approved booking from ${studentName} via code ${code}`,
      {
        ...aboutRequest(request),
        userName: studentName,
      },
    ),
    notifyByRoles(request.tenantId, MANAGING_ROLES, {
      ...NOTICE,
      title: 'New enrollment via booking code',
      body: `${studentName} enrolled with code ${code}${others && ` as a new student. Check whether it is ${others}.`}`,
      i18nKey: `notifications.events.booking_request_via_code${others && '_in_doubt'}`,
      i18nParams: { studentName, code, others },
    }),
  ]);
}

async function insertRequest(db: Database, values: typeof requests.$inferInsert) {
  // The ids come from the family's form, so they must be shown to belong to this centre before
  // they are stored. In a booking by code this runs last, and a refusal also undoes the seat and
  // the use of the code.
  await assertOwnReferences(db, null, {
    Subject: [subjects, values.subjectId],
    Group: [groups, values.requestedGroupId],
  });
  // Returns `COLUMNS` instead of the whole row, so that the photo of the receipt isn't sent back.
  const [request] = await db.insert(requests).values(values).returning(COLUMNS);
  return request as RequestRow;
}
