import { and, desc, eq, getTableColumns, type SQL } from 'drizzle-orm';
import { withStatus } from '../../common/group-state.ts';
import { type Database, getDb, schema } from '../../db/client.ts';
import type { Group } from '../../db/schema/index.ts';
import { branchOfGroup, getBranchOfNew } from '../lib/branches.ts';
import {
  bookableGroups,
  countSeated,
  freeingSeats,
  isDeserted,
  lockGroups,
  runningGroups,
} from '../lib/enrolment/seats.ts';
import { type GroupInput, type GroupPatch, groupChanges, groupValues } from '../lib/groups/input.ts';
import {
  announceSwitch,
  type ChosenLesson,
  loadSwitchAudience,
  recordLinkChange,
  sendMeetingLink,
} from '../lib/groups/meeting-link.ts';
import { requirePermission } from '../lib/identity/permissions.ts';
import type { SessionContext } from '../lib/identity/session.ts';
import { requireTenant } from '../lib/identity/tenant.ts';
import { retimeOverrides } from '../lib/lessons/retime.ts';
import { createMeetingIfDue } from '../lib/meetings/automatic-meeting.ts';
import { refused } from '../lib/reasons.ts';
import { register } from '../lib/registry.ts';
import { type AsShown, assertOwnReferences, inUse, ofTenant, ownedRows, referredBy } from '../lib/rows.ts';

const { branches, groups, semesters, subjects, subjectTeachers, subscriptions, teachers } = schema;
const rows = ownedRows(groups, 'Group');

export type { GroupInput };
export type GroupWithRelations = Awaited<ReturnType<typeof listGroups>>[number];
interface Filter {
  branchId?: string | null;
  subjectId?: string | null;
}

export const groupOperations = {
  list: (ctx: SessionContext, filter?: Filter & AsShown) =>
    listGroups(ctx, filter, filter?.asShown ? runningGroups(getDb(), ctx) : bookableGroups(ctx)),
  listArchived: (ctx: SessionContext, filter?: Filter) =>
    listGroups(ctx, filter, and(inUse(ctx, groups), eq(groups.status, 'inactive'))),
  listAll: (ctx: SessionContext, filter?: Filter) => listGroups(ctx, filter),
  get: (ctx: SessionContext, id: string) => getWithRelations(ctx, id),

  async create(ctx: SessionContext, input: GroupInput) {
    await requirePermission(ctx, 'groups.create');
    const tenantId = requireTenant(ctx);
    const db = getDb();
    const values = groupValues(input);
    await assertOwnLinks(db, ctx, values);
    const branchId = values.branchId ?? (await getBranchOfNew(db, ctx));
    const [group] = (await db
      .insert(groups)
      .values({ ...values, ...withStatus(values.status ?? 'active'), tenantId, branchId })
      .returning()) as [Group];
    /** Why a group that needs a meeting has none. */
    const withoutMeeting = await createMeetingIfDue(db, group, ctx.user.id);
    // The group is stored already: if this failed, staff would enter it a second time.
    const created = await findWithRelations(ctx, group.id).catch((error): GroupWithRelations => {
      console.warn('[groups:create] the new group could not be read again:', error.message);
      return {
        ...group,
        subject: null,
        teacher: null,
        semester: null,
        branch: null,
        occupancyCount: 0,
      };
    });
    return { ...created, ...(withoutMeeting && { withoutMeeting }) };
  },

  async update(ctx: SessionContext, { id, patch }: { id: string; patch: GroupPatch }) {
    await requirePermission(ctx, 'groups.edit');
    const db = getDb();
    const changes = groupChanges(patch);
    const before = await rows.find(db, ctx, id);
    await assertOwnLinks(db, ctx, changes);
    const isArchived = before.status === 'inactive';
    const state = changes.status ? withStatus(changes.status, isArchived ? before.archivedAt : null) : {};
    const audience = await loadSwitchAudience(db, before, changes.deliveryMode);
    const changesHours = 'scheduleJson' in changes || 'hybridDaySettings' in changes;
    const group = await db.transaction(async transaction => {
      // Read again, since another desk may have changed the hours after `before` was read.
      const [former] = changesHours ? await lockGroups(transaction, ctx, [id]) : [];
      const changed = await freeingSeats(transaction, ctx, 'capacity' in changes ? [id] : [], () =>
        rows.update(transaction, ctx, id, { ...changes, ...state }),
      );
      if (former) await retimeOverrides(transaction, former, changed);
      return changed;
    });

    if ('meetingUrl' in changes && (before.meetingUrl || null) !== (group.meetingUrl || null)) {
      await recordLinkChange(db, group, before.meetingUrl, ctx.user.id).catch(error =>
        console.error('[groups:update] meeting_url_history insert failed:', error.message),
      );
    }
    /** The families that couldn't be told that the group meets online now. */
    const untold = audience && (await announceSwitch(db, group, audience));
    const latest = await findWithRelations(ctx, id);
    return { ...latest, ...(untold?.length && { untold }) };
  },

  /** If no lesson is given, it is the next one of the weekly schedule. */
  async sendMeetingLinkNow(ctx: SessionContext, { id, lesson }: { id: string; lesson?: ChosenLesson }) {
    await requirePermission(ctx, 'groups.edit');
    requireTenant(ctx);
    const group = await findWithRelations(ctx, id);
    return sendMeetingLink(getDb(), group, group.teacher?.name ?? null, lesson);
  },

  async archive(ctx: SessionContext, id: string) {
    await requirePermission(ctx, 'groups.edit');
    return rows.update(getDb(), ctx, id, withStatus('inactive'));
  },

  async restore(ctx: SessionContext, id: string) {
    await requirePermission(ctx, 'groups.edit');
    return rows.update(getDb(), ctx, id, withStatus('active'));
  },

  /** The group's enrolments are deleted too, so none of them may be active. */
  async delete(ctx: SessionContext, id: string) {
    await requirePermission(ctx, 'groups.delete');
    return getDb().transaction(async db => {
      // A student who is being enrolled at this moment is either counted below or refused.
      await db
        .select({ id: subscriptions.id })
        .from(subscriptions)
        .where(and(eq(subscriptions.groupId, id), ofTenant(ctx, subscriptions)))
        .for('update');
      await rows.lock(db, ctx, id);
      if (await countSeated(db, ctx, id))
        throw refused('group_has_students', 'Cannot delete: group has active students');
      await rows.remove(db, ctx, id);
      return { ok: true };
    });
  },

  countActiveSubscriptions: async (ctx: SessionContext, id: string) => countSeated(getDb(), ctx, id),

  async teachersForSubject(ctx: SessionContext, subjectId?: string | null) {
    if (!subjectId) return [];
    return getDb()
      .select({ id: teachers.id, name: teachers.name })
      .from(subjectTeachers)
      .innerJoin(teachers, referredBy(ctx, teachers, subjectTeachers.teacherId))
      .where(and(eq(subjectTeachers.subjectId, subjectId), ofTenant(ctx, subjectTeachers)))
      .orderBy(teachers.name);
  },
};

export function registerGroupsHandlers() {
  register('groups', groupOperations);
}

async function listGroups(
  ctx: SessionContext,
  { branchId, subjectId, asShown }: Filter & AsShown = {},
  which?: SQL,
) {
  const db = getDb();
  const { id, name, startDate, endDate } = semesters;
  return db
    .select({
      ...getTableColumns(groups),
      subject: {
        id: subjects.id,
        name: subjects.name,
        level: subjects.level,
        courseCode: subjects.courseCode,
      },
      teacher: { id: teachers.id, name: teachers.name },
      semester: { id, name, startDate, endDate },
      branch: { id: branches.id, name: branches.name },
      occupancyCount: countSeated(db, ctx, groups.id),
      ...(asShown && { isDeserted: isDeserted(db, ctx) }),
    })
    .from(groups)
    .leftJoin(subjects, referredBy(ctx, subjects, groups.subjectId))
    .leftJoin(teachers, referredBy(ctx, teachers, groups.teacherId))
    .leftJoin(semesters, referredBy(ctx, semesters, groups.semesterId))
    .leftJoin(branches, branchOfGroup(db, ctx))
    .where(
      and(
        ofTenant(ctx, groups),
        branchId ? eq(groups.branchId, branchId) : undefined,
        subjectId ? eq(groups.subjectId, subjectId) : undefined,
        which,
      ),
    )
    .orderBy(desc(groups.createdAt), groups.id);
}

async function getWithRelations(ctx: SessionContext, id: string) {
  const [group] = await listGroups(ctx, {}, eq(groups.id, id));
  if (!group) await rows.get(getDb(), ctx, id); // throws if it is another centre's
  return group ?? null;
}

async function findWithRelations(ctx: SessionContext, id: string) {
  const group = await getWithRelations(ctx, id);
  if (!group) throw refused('gone', 'Group not found');
  return group;
}

function assertOwnLinks(
  db: Database,
  ctx: SessionContext,
  { teacherId, subjectId, semesterId, branchId }: GroupPatch,
) {
  return assertOwnReferences(db, ctx, {
    Teacher: [teachers, teacherId],
    Subject: [subjects, subjectId],
    Semester: [semesters, semesterId],
    Branch: [branches, branchId],
  });
}
