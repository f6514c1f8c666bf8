import { and, eq, getTableColumns, type SQL, sql } from 'drizzle-orm';
import { weeklyPlaces } from '../../../common/schedule.ts';
import { type Database, getDb, schema } from '../../../db/client.ts';
import type { BookingRequest } from '../../../db/schema/index.ts';
import { branchOfGroup } from '../branches.ts';
import type { SessionContext } from '../identity/session.ts';
import { assertTenantOwns, type Caller } from '../identity/tenant.ts';
import { keepLongList, readNames } from '../kept-lists.ts';
import { refused } from '../reasons.ts';
import { byId, ofTenant, referredBy } from '../rows.ts';
import { together } from '../together.ts';

/* The photo of a receipt is in the request's row and takes megabytes. The queries here leave it out. */

const { bookingRequests: requests, branches, emailLog, groups, semesters, subjects } = schema;
const { paymentProofUrl, ...lightColumns } = getTableColumns(requests);
export const COLUMNS = {
  ...lightColumns,
  hasPaymentProof: sql<boolean>`coalesce(octet_length(${paymentProofUrl}), 0) > 0`,
};

/** The review page doesn't need the others, and can list forty thousand requests. */
const {
  tenantId,
  locale,
  reviewedBy,
  reviewedAt,
  paymentConfirmedAt,
  cancelToken,
  updatedAt,
  ...REVIEWED_COLUMNS
} = COLUMNS;

/** Requests that still count. After a rejected payment, the family sends the right receipt with a new request. */
export const isWaiting = and(
  eq(requests.status, 'pending'),
  sql`${requests.paymentStatus} is distinct from 'rejected'`,
);

export type RequestRow = Omit<BookingRequest, 'paymentProofUrl'>;
export type ListedRequest = Awaited<ReturnType<typeof listRequests>>[number];

/** The newest first. If `pending` is given, even as false, the rows only have what the review page needs. */
export async function listRequests(ctx: SessionContext, pending?: boolean) {
  const isLight = pending !== undefined;
  const [found, subjectsById, groupsById, unmailed] = await together(
    () =>
      keepLongList(ctx, `booking requests ${pending}`, {
        table: requests,
        columns: (isLight ? REVIEWED_COLUMNS : COLUMNS) as typeof REVIEWED_COLUMNS,
        where: pending === true ? eq(requests.status, 'pending') : undefined,
        newest: ['createdAt'],
      }),
    () => readNames(ctx, subjects),
    () => readGroups(ctx),
    () => findUnmailed(ctx),
  );
  return found.map(request => ({
    ...request,
    subject: subjectsById.get(request.subjectId ?? '') ?? null,
    group: groupsById.get(request.requestedGroupId ?? '') ?? null,
    lacksMail: unmailed.has(request.id),
  }));
}

/** In the log of e-mails. */
export const REFERENCE_TYPE = 'booking_request';

/** The ids of requests whose confirmation couldn't be sent. */
export async function findUnmailed(ctx: SessionContext, id?: string) {
  const failed = await getDb()
    .select({ id: emailLog.referenceId })
    .from(emailLog)
    .where(
      and(
        ofTenant(ctx, emailLog),
        eq(emailLog.kind, 'booking_confirmation'), // the log is long, and its references have no index
        eq(emailLog.referenceType, REFERENCE_TYPE),
        eq(emailLog.status, 'failed'),
        id ? eq(emailLog.referenceId, id) : undefined,
      ),
    );
  return new Set(failed.map(({ id }) => id));
}

const readGroups = (ctx: SessionContext) =>
  getDb()
    .select({
      id: groups.id,
      name: groups.name,
      branch: branches.name,
      semester: { startDate: semesters.startDate, endDate: semesters.endDate },
      schedule: {
        scheduleJson: groups.scheduleJson,
        hybridDaySettings: groups.hybridDaySettings,
        deliveryMode: groups.deliveryMode,
      },
    })
    .from(groups)
    .leftJoin(branches, branchOfGroup(getDb(), ctx))
    .leftJoin(semesters, referredBy(ctx, semesters, groups.semesterId))
    .where(ofTenant(ctx, groups))
    .then(found => byId(found.map(({ schedule, ...group }) => ({ ...group, week: weeklyPlaces(schedule) }))));

/** Callers must limit it to their centre. */
export const selectRequests = (db: Database, ctx: Caller) =>
  db
    .select({
      ...COLUMNS,
      subject: { id: subjects.id, name: subjects.name },
      group: { id: groups.id, name: groups.name },
    })
    .from(requests)
    .leftJoin(subjects, referredBy(ctx, subjects, requests.subjectId))
    .leftJoin(groups, referredBy(ctx, groups, requests.requestedGroupId));

/** Until the transaction ends, nobody else can decide on the request. */
export async function lockRequest(transaction: Database, which: SQL | undefined) {
  const [request] = await transaction.select(COLUMNS).from(requests).where(which).for('no key update');
  return request;
}

export async function assertOwnRequest(db: Database, ctx: Caller, id: string) {
  const [found] = await db.select({ tenantId: requests.tenantId }).from(requests).where(eq(requests.id, id));
  assertTenantOwns(ctx, found, 'Booking request');
}

/** The request as staff saw it when they decided. */
export type SeenRequest = Pick<RequestRow, 'status' | 'paymentStatus'>;

/** Refuses if the request has changed since it was `seen`. */
export async function changeRequest(
  db: Database,
  ctx: Caller,
  id: string,
  changes: Partial<RequestRow>,
  seen?: SeenRequest,
) {
  const isAsSeen =
    seen &&
    sql`(${requests.status}, ${requests.paymentStatus}) is not distinct from (${seen.status}, ${seen.paymentStatus})`;
  const [request] = await db
    .update(requests)
    .set(changes)
    .where(and(eq(requests.id, id), ofTenant(ctx, requests), isAsSeen))
    .returning(COLUMNS);
  if (!request && seen)
    throw refused('changed_since_seen', 'The booking request has changed since it was read');
  if (!request) throw refused('gone', 'Booking request not found');
  return request;
}

export const aboutRequest = ({ id }: { id: string }) => ({ resourceType: 'booking_request', resourceId: id });

export type Applicant = Pick<
  RequestRow,
  'studentName' | 'studentPhone' | 'parentPhone' | 'studentGrade' | 'studentGender'
>;

/** With the names of the columns in `students`. */
export const asStudent = (applicant: Applicant) => ({
  fullName: applicant.studentName,
  phone: applicant.studentPhone,
  parentPhone: applicant.parentPhone,
  grade: applicant.studentGrade,
  gender: applicant.studentGender,
});
