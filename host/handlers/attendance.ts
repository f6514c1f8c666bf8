import {
  and,
  desc,
  eq,
  getTableColumns,
  gte,
  inArray,
  isNotNull,
  isNull,
  lte,
  or,
  type SQL,
  sql,
} from 'drizzle-orm';
import { heldRotation, RECENT_MS } from '../../common/attendance.ts';
import { now } from '../../common/clock.ts';
import { startOfToday } from '../../common/day.ts';
import { type Database, getDb, schema } from '../../db/client.ts';
import type { AttendanceSession } from '../../db/schema/index.ts';
import { recordActivity } from '../lib/activity.ts';
import { type CheckinInput, findAttendee, insertCheckin, openOnly } from '../lib/attendance/checkin.ts';
import { attendanceDoorTokenRemote, sessionCodeRemote } from '../lib/control/client.ts';
import { lockGroups } from '../lib/enrolment/seats.ts';
import { requirePermission } from '../lib/identity/permissions.ts';
import type { SessionContext } from '../lib/identity/session.ts';
import { requireTenant } from '../lib/identity/tenant.ts';
import { keepLongList, readNames } from '../lib/kept-lists.ts';
import { checkAndApplyAutoPromotion } from '../lib/memberships/promotion.ts';
import { refused } from '../lib/reasons.ts';
import { register } from '../lib/registry.ts';
import { byId, fieldsOf, ofTenant, ownedRows } from '../lib/rows.ts';
import { together } from '../lib/together.ts';

const {
  attendanceCheckins: checkins,
  attendanceSessions: sessions,
  groups,
  students,
  subscriptions,
} = schema;
const rows = ownedRows(sessions, 'Session');
const unarchived = isNull(sessions.archivedAt);
const isOpen = eq(sessions.status, 'open');
const groupRows = ownedRows(groups, 'Group');

const FIELDS = ['groupId', 'method', 'rotationSeconds', 'status'] as const;
type SessionInput = Pick<AttendanceSession, 'groupId'> &
  Partial<Pick<AttendanceSession, 'method' | 'rotationSeconds' | 'status'>> & {
    /**
     * Refused if the group has an open session: students would check in to both, and the lesson be paid twice. Takes
     * over who has checked in today by phone to an earlier day's session that was left open.
     */
    alone?: true;
  };
/** All open sessions, or one group's open ones and its last. */
type SomeSessions = { open: true } | { open?: undefined; groupId: string };
interface Roll {
  groupId: string;
  sessionId: string;
}
export type SessionWithGroup = Awaited<ReturnType<typeof listSessions>>[number];
export type RosterEntry = Awaited<ReturnType<typeof attendanceOperations.rosterFor>>[number];

export const attendanceOperations = {
  listSessions: (ctx: SessionContext, only?: SomeSessions) =>
    only
      ? listSessions(ctx, and(unarchived, only.open ? isOpen : openOrLast(ctx, only.groupId)))
      : listKept(ctx, 'sessions', unarchived, ['startedAt']),
  listArchivedSessions: (ctx: SessionContext) =>
    listKept(ctx, 'archived sessions', isNotNull(sessions.archivedAt), ['archivedAt', 'startedAt']),

  async getSession(ctx: SessionContext, id: string) {
    const [session] = await listSessions(ctx, eq(sessions.id, id));
    if (!session) await rows.get(getDb(), ctx, id); // throws if it is another centre's
    return session ?? null;
  },

  async createSession(ctx: SessionContext, input: SessionInput): Promise<SessionWithGroup> {
    await requirePermission(ctx, 'attendance.edit');
    const tenantId = requireTenant(ctx);
    const db = getDb();
    const { groupId, method, rotationSeconds, status } = fieldsOf(input, FIELDS);
    const { id, name } = await groupRows.find(db, ctx, groupId);
    const values = {
      tenantId,
      groupId,
      status: status || undefined,
      method: method || undefined,
      rotationSeconds: heldRotation(rotationSeconds),
      startedAt: now(),
    };
    const session = await db.transaction(async transaction => {
      if (input.alone) await assertNoneOpen(transaction, ctx, groupId);
      const [stored] = (await transaction.insert(sessions).values(values).returning()) as [AttendanceSession];
      if (input.alone) await takeEarlyCheckins(transaction, ctx, stored);
      return stored;
    });
    const description = `Opened attendance session for group ${name}`.trim();
    await recordActivity(ctx, 'attendance.session_open', description, about(session));
    return { ...session, group: { id, name } };
  },

  async closeSession(ctx: SessionContext, id: string) {
    const session = await change(ctx, id, { status: 'closed', closedAt: now() });
    await recordActivity(ctx, 'attendance.session_close', 'Closed attendance session', about(session));
    return session;
  },

  reopenSession: (ctx: SessionContext, id: string) => change(ctx, id, { status: 'open', closedAt: null }),
  archiveSession: (ctx: SessionContext, id: string) =>
    change(ctx, id, { status: 'closed', archivedAt: now() }),
  restoreSession: (ctx: SessionContext, id: string) => change(ctx, id, { archivedAt: null }),

  async deleteSession(ctx: SessionContext, id: string) {
    await requirePermission(ctx, 'attendance.edit');
    const db = getDb();
    const [, count] = await Promise.all([rows.find(db, ctx, id), db.$count(checkins, checkinsOf(ctx, id))]);
    if (count) throw refused('session_has_checkins', 'Cannot delete session with check-ins');
    // If a check-in is stored at this moment, its foreign key prevents the deletion.
    await rows.remove(db, ctx, id);
    return { ok: true };
  },

  /**
   * With `sessionId`, includes students who are checked in there without a seat: guests, and those who have left.
   * `wasSeated`: when the session was held, if only by an enrolment that has ended.
   */
  async rosterFor(ctx: SessionContext, asked?: string | Roll | null) {
    const { groupId, sessionId = null } = asked instanceof Object ? asked : { groupId: asked };
    if (!groupId) return [];
    const db = getDb();
    const { studentId, startDate, endDate, status, createdAt } = subscriptions;
    const { startedAt } = sessions;
    const isActive = eq(status, 'active');
    // In UTC, as the days of enrolments are.
    const day = sql`(${startedAt} at time zone 'UTC')::date`;
    // Who joins the group while the roll is called may be there. Who joins it in the evening wasn't.
    const wasMadeInTime = or(lte(createdAt, startedAt), and(isOpen, unarchived));
    const covers = and(lte(startDate, day), or(isActive, gte(endDate, day)), wasMadeInTime);
    const seats = db
      .select({ studentId, wasSeated: sql<boolean>`coalesce(bool_or(${covers}), true)`.as('was_seated') })
      .from(subscriptions)
      .leftJoin(sessions, and(ofTenant(ctx, sessions), eq(sessions.id, sql`${sessionId}`)))
      .where(and(ofTenant(ctx, subscriptions), eq(subscriptions.groupId, groupId)))
      .groupBy(studentId)
      .having(sql`bool_or(${isActive})`)
      .as('seats');
    const present = db
      .select({ id: checkins.studentId })
      .from(checkins)
      .where(sessionId ? checkinsOf(ctx, sessionId) : sql`false`);
    const { id, fullName, phone, parentPhone } = students;
    return db
      .select({
        id,
        fullName,
        phone,
        parentPhone,
        isSeated: sql<boolean>`${seats.studentId} is not null`,
        wasSeated: seats.wasSeated,
      })
      .from(students)
      .leftJoin(seats, eq(seats.studentId, id))
      .where(and(ofTenant(ctx, students), or(isNotNull(seats.studentId), inArray(id, present))));
  },

  async listCheckins(ctx: SessionContext, sessionId?: string | null) {
    if (!sessionId) return [];
    return getDb()
      .select()
      .from(checkins)
      .where(checkinsOf(ctx, sessionId))
      .orderBy(desc(checkins.checkedInAt), checkins.id);
  },

  async addCheckin(ctx: SessionContext, input: CheckinInput) {
    const [, session, attendee] = await together(
      () => requirePermission(ctx, 'attendance.edit'),
      async () => openOnly(await findSession(ctx, input.sessionId)),
      () => findAttendee(getDb(), ctx, input),
    );
    const checkin = await insertCheckin(getDb(), session, attendee, input);
    const { tenantId, studentId } = checkin;
    await checkAndApplyAutoPromotion(getDb(), { tenantId, studentId, actor: ctx.user.id }).catch(error =>
      console.warn('[attendance:addCheckin] auto-promotion check failed:', error.message),
    );
    return checkin;
  },

  /** Also in a closed session, so that mistakes can be corrected later. A promotion that the check-in earned stays. */
  async removeCheckin(
    ctx: SessionContext,
    { sessionId, studentId }: { sessionId: string; studentId: string },
  ) {
    await requirePermission(ctx, 'attendance.edit');
    await getDb()
      .delete(checkins)
      .where(and(checkinsOf(ctx, sessionId), eq(checkins.studentId, studentId)));
    return { ok: true };
  },

  async getPublicCode(ctx: SessionContext, sessionId: string) {
    const { tenantId, id } = await findSession(ctx, sessionId);
    return sessionCodeRemote(tenantId, id);
  },

  async getDoorToken(ctx: SessionContext, sessionId: string) {
    const { tenantId, id } = await findSession(ctx, sessionId);
    return { token: (await attendanceDoorTokenRemote(tenantId, id)) ?? null };
  },
};

export function registerAttendanceHandlers() {
  register('attendance', attendanceOperations);
}

async function listKept(
  ctx: SessionContext,
  name: string,
  where: SQL,
  newest: ('archivedAt' | 'startedAt')[],
) {
  const [found, groupsById] = await together(
    () => keepLongList(ctx, name, { table: sessions, columns: getTableColumns(sessions), where, newest }),
    () => readNames(ctx, groups),
  );
  return withGroups(found, groupsById);
}

/** Groups are loaded apart, since a join would repeat them for each session. */
async function listSessions(ctx: SessionContext, condition?: SQL) {
  const db = getDb();
  const listed = and(ofTenant(ctx, sessions), condition);
  const groupIds = db.select({ id: sessions.groupId }).from(sessions).where(listed);
  const [found, groupsById] = await Promise.all([
    db.select().from(sessions).where(listed).orderBy(desc(sessions.startedAt)),
    db
      .select({ id: groups.id, name: groups.name })
      .from(groups)
      .where(and(ofTenant(ctx, groups), inArray(groups.id, groupIds)))
      .then(byId),
  ]);
  return withGroups(found, groupsById);
}

const withGroups = (found: AttendanceSession[], groupsById: Map<string, { id: string; name: string }>) =>
  found.map(session => ({ ...session, group: groupsById.get(session.groupId) ?? null }));

function openOrLast(ctx: SessionContext, groupId: string) {
  const ofGroup = eq(sessions.groupId, groupId);
  const last = getDb()
    .select({ id: sessions.id })
    .from(sessions)
    .where(and(ofTenant(ctx, sessions), unarchived, ofGroup))
    .orderBy(desc(sessions.startedAt))
    .limit(1);
  return and(ofGroup, or(isOpen, inArray(sessions.id, last)));
}

function findSession(ctx: SessionContext, id: string) {
  requireTenant(ctx);
  if (!id) throw refused('invalid_value', 'sessionId is required');
  return rows.find(getDb(), ctx, id);
}

async function assertNoneOpen(transaction: Database, ctx: SessionContext, groupId: string) {
  const open = and(ofTenant(ctx, sessions), eq(sessions.groupId, groupId), unarchived, isOpen);
  const [, others] = await together(
    () => lockGroups(transaction, ctx, [groupId]),
    () => transaction.$count(sessions, open),
  );
  if (others) throw refused('session_just_started', 'Another session of the group is open');
}

/**
 * A late lesson's own students may still come after midnight, and keep their check-ins there. Marks that were made by
 * hand stay too: they may be for the earlier lesson, added late.
 */
async function takeEarlyCheckins(
  transaction: Database,
  ctx: SessionContext,
  { id, groupId }: AttendanceSession,
) {
  const { checkedInAt, method, sessionId } = checkins;
  await transaction
    .update(checkins)
    .set({ sessionId: id })
    .from(sessions)
    .where(
      and(
        ofTenant(ctx, checkins),
        eq(sessions.id, sessionId),
        eq(sessions.groupId, groupId),
        gte(checkedInAt, startOfToday()),
        gte(checkedInAt, sql`${sessions.startedAt} + ${RECENT_MS} * interval '1 ms'`),
        inArray(method, ['qr', 'code']),
      ),
    );
}

async function change(ctx: SessionContext, id: string, changes: Partial<AttendanceSession>) {
  await requirePermission(ctx, 'attendance.edit');
  return rows.update(getDb(), ctx, id, changes);
}

const checkinsOf = (ctx: SessionContext, sessionId: string) =>
  and(ofTenant(ctx, checkins), eq(checkins.sessionId, sessionId));

const about = ({ id }: AttendanceSession) => ({ resourceType: 'attendance_session', resourceId: id });
