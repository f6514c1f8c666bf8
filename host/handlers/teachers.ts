import { and, desc, eq, type SQL } from 'drizzle-orm';
import { COMMISSION_TYPES } from '../../common/import-rules.ts';
import { type Database, getDb, schema } from '../../db/client.ts';
import type { CommissionType } from '../../db/schema/academic.ts';
import type { Teacher } from '../../db/schema/index.ts';
import { requirePermission } from '../lib/identity/permissions.ts';
import type { SessionContext } from '../lib/identity/session.ts';
import { type DashboardAccess, provisionTeacherDashboardAccess } from '../lib/identity/teacher-access.ts';
import { requireTenant } from '../lib/identity/tenant.ts';
import { refused } from '../lib/reasons.ts';
import { register } from '../lib/registry.ts';
import { type AsShown, fieldsOf, inUse, inUseAsShown, ofTenant, ownedRows } from '../lib/rows.ts';
import { freeEmails } from '../lib/teacher-emails.ts';

const { groups, teachers } = schema;
const rows = ownedRows(teachers, 'Teacher');

const FIELDS = [
  'name',
  'title',
  'email',
  'phone',
  'gender',
  'specialization',
  'commission',
  'commissionType',
  'imagePath',
  'academicTitle',
  'active',
] as const;

type TeacherPatch = Partial<Pick<Teacher, Exclude<(typeof FIELDS)[number], 'commission'>>> & {
  commission?: number | string | null;
};

export type TeacherInput = TeacherPatch & { name: string };

export const teacherOperations = {
  list: (ctx: SessionContext) => listTeachers(inUse(ctx, teachers)),
  listActive: (ctx: SessionContext) => listTeachers(inUse(ctx, teachers), eq(teachers.active, true)),
  listArchived: (ctx: SessionContext, only?: AsShown) =>
    listTeachers(inUseAsShown(ctx, teachers, only), eq(teachers.active, false)),
  get: (ctx: SessionContext, id: string) => rows.get(getDb(), ctx, id),
  countGroups: (ctx: SessionContext, id: string) => countGroups(getDb(), ctx, id),

  async create(ctx: SessionContext, input: TeacherInput & { locale?: string }) {
    await requirePermission(ctx, 'teachers.create');
    const tenantId = requireTenant(ctx);
    const { commission, commissionType, active, ...fields } = fieldsOf(input, FIELDS, { camelFirst: FIELDS });
    const values = {
      ...fields,
      tenantId,
      commissionType: checkedCommissionType(commissionType ?? 'none'),
      commission: String(commission ?? 0),
      active: active ?? true,
    };
    const [teacher] = await getDb().transaction(async db => {
      await freeEmails(db, ctx, [values.email]);
      return (await db.insert(teachers).values(values).returning()) as [Teacher];
    });
    return { ...teacher, dashboardAccess: await giveAccess(teacher, input.locale) };
  },

  async update(ctx: SessionContext, { id, patch }: { id: string; patch: TeacherPatch }) {
    await requirePermission(ctx, 'teachers.edit');
    const { commission, commissionType, ...fields } = fieldsOf(patch, FIELDS, { camelFirst: FIELDS });
    const changes = {
      ...fields,
      commission: typeof commission === 'number' ? String(commission) : commission,
      commissionType: commissionType === undefined ? undefined : checkedCommissionType(commissionType),
    };
    return getDb().transaction(async db => {
      await freeEmails(db, ctx, [changes.email]);
      return rows.update(db, ctx, id, changes);
    });
  },

  async archive(ctx: SessionContext, id: string) {
    await requirePermission(ctx, 'teachers.edit');
    return rows.update(getDb(), ctx, id, { active: false });
  },

  async restore(ctx: SessionContext, id: string) {
    await requirePermission(ctx, 'teachers.edit');
    return rows.update(getDb(), ctx, id, { active: true });
  },

  async delete(ctx: SessionContext, id: string) {
    await requirePermission(ctx, 'teachers.delete');
    return getDb().transaction(async db => {
      // Locked first, so that a group that is being linked at this moment is either counted below or refused.
      await rows.lock(db, ctx, id);
      if (await countGroups(db, ctx, id))
        throw refused('teacher_has_groups', 'Cannot delete: teacher has groups');
      await rows.remove(db, ctx, id);
      return { ok: true };
    });
  },

  async sendDashboardInvite(ctx: SessionContext, { id, locale }: { id: string; locale?: string }) {
    await requirePermission(ctx, 'teachers.edit');
    return provisionTeacherDashboardAccess(await rows.find(getDb(), ctx, id), locale);
  },

  async backfillDashboardAccess(
    ctx: SessionContext,
    { locale, onlyActive }: { locale?: string; onlyActive?: boolean },
  ) {
    await requirePermission(ctx, 'teachers.edit');
    requireTenant(ctx);
    const results: InviteResult[] = [];
    // One at a time, so that the control service doesn't have to send many mails at once.
    const meant = onlyActive ? eq(teachers.active, true) : undefined;
    for (const teacher of await listTeachers(inUse(ctx, teachers), meant)) {
      const access = await provisionTeacherDashboardAccess(teacher, locale);
      const isBlocked = access.status === 'already_existed' && (access.elsewhere || access.disabled);
      results.push({
        teacherId: teacher.id,
        teacherName: teacher.name,
        email: teacher.email,
        status: access.status,
        ...(isBlocked && { isBlocked }),
      });
    }
    return summarize(results);
  },
};

export function registerTeachersHandlers() {
  register('teachers', teacherOperations);
}

/** Never throws: the teacher is stored already, and staff would enter him a second time. */
const giveAccess = (teacher: Teacher, locale?: string) =>
  provisionTeacherDashboardAccess(teacher, locale).catch((error): DashboardAccess => {
    console.warn('[teachers:provision] account look-up failed:', error.message);
    return { status: 'failed', reason: 'signup_exception' };
  });

function listTeachers(...conditions: (SQL | undefined)[]) {
  return getDb()
    .select()
    .from(teachers)
    .where(and(...conditions))
    .orderBy(desc(teachers.createdAt), teachers.name); // imported teachers have the same `createdAt`
}

function countGroups(db: Database, ctx: SessionContext, id: string) {
  return db.$count(groups, and(ofTenant(ctx, groups), eq(groups.teacherId, id)));
}

function checkedCommissionType(type: CommissionType) {
  if (!COMMISSION_TYPES.includes(type)) throw refused('invalid_value', 'Invalid commission_type');
  return type;
}

interface InviteResult {
  teacherId: string;
  teacherName: string;
  email: string | null;
  status: DashboardAccess['status'];
  /** The address has an account with which the teacher can't sign in: it is disabled, or another centre's. */
  isBlocked?: true;
}

function summarize(results: InviteResult[]) {
  const count = (...statuses: InviteResult['status'][]) =>
    results.filter(({ status, isBlocked }) => !isBlocked && statuses.includes(status)).length;
  return {
    total: results.length,
    invited: count('invited'),
    alreadyExisted: count('already_existed'),
    noEmail: count('no_email'),
    failed: count('failed', 'created_email_failed'),
    results,
  };
}
