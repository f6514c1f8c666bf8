import { and, desc, eq, getTableColumns, type SQL } from 'drizzle-orm';
import type { Phones } from '../../common/phone.ts';
import { STUDENTS_FOUND } from '../../common/students.ts';
import { getDb, StatementError, schema } from '../../db/client.ts';
import type { Student } from '../../db/schema/index.ts';
import { recordActivity } from '../lib/activity.ts';
import { getBranchOfNew } from '../lib/branches.ts';
import { freeingSeats, seatsColumn, type WithSeats } from '../lib/enrolment/seats.ts';
import { requirePermission } from '../lib/identity/permissions.ts';
import type { SessionContext } from '../lib/identity/session.ts';
import { requireTenant } from '../lib/identity/tenant.ts';
import { asId, asText } from '../lib/input.ts';
import { keepLongList } from '../lib/kept-lists.ts';
import { limitOf, offsetOf } from '../lib/paging.ts';
import { codedError } from '../lib/reasons.ts';
import { register } from '../lib/registry.ts';
import {
  type AsShown,
  assertOwnReferences,
  fieldsOf,
  inUse,
  inUseAsShown,
  ofTenant,
  ownedRows,
} from '../lib/rows.ts';
import { foundIn, togetherFirst } from '../lib/search.ts';
import { findOfBranch, ofBranch } from '../lib/students/branch.ts';
import { notifyOldEmailOfChange } from '../lib/students/email-change.ts';
import { findDuplicates } from '../lib/students/match.ts';
import { readActiveEnrolments, readProfile } from '../lib/students/profile.ts';
import { asStored, insertStudent, rethrowFriendly } from '../lib/students/record.ts';
import { together } from '../lib/together.ts';
import { finishBeforeEnd } from '../lib/under-way.ts';

const { attendanceCheckins: checkins, branches, students, subscriptions } = schema;
const rows = ownedRows(students, 'Student');

const FIELDS = [
  'fullName',
  'phone',
  'parentPhone',
  'email',
  'grade',
  'gender',
  'faculty',
  'academicYear',
  'notes',
  'parentNotes',
  'branchId',
] as const;
export type StudentInput = Pick<Student, 'fullName'> & Partial<Pick<Student, (typeof FIELDS)[number]>>;

export const studentOperations = {
  async list(ctx: SessionContext, { branchId, asShown }: { branchId?: string | null } & AsShown = {}) {
    const [isHere, listed] = await Promise.all([
      findOfBranch(getDb(), ctx, branchId && asId(branchId), { asShown }),
      // One list for all branches, since it is kept in memory.
      keepLongList(ctx, 'students', {
        table: students,
        columns: getTableColumns(students),
        where: inUse(ctx, students),
        newest: ['createdAt'],
      }),
    ]);
    return listed.filter(isHere);
  },

  async listRecent(
    ctx: SessionContext,
    page: { limit?: number; offset?: number; branchId?: string | null } & AsShown & WithSeats = {},
  ) {
    const isHere = ofBranch(getDb(), ctx, page.branchId && asId(page.branchId), page);
    return newestFirst(ctx, page, and(inUse(ctx, students), isHere))
      .limit(limitOf(page.limit, 8))
      .offset(offsetOf(page.offset));
  },

  async search(ctx: SessionContext, input?: string | ({ query: string } & AsShown & WithSeats)) {
    const { query, ...only } = input instanceof Object && 'query' in input ? input : { query: input };
    const text = asText(query);
    const { fullName, phone, parentPhone } = students;
    const found = foundIn(text, fullName, phone, parentPhone);
    return newestFirst(
      ctx,
      only,
      and(found, inUseAsShown(ctx, students, only)),
      togetherFirst(text, fullName),
    ).limit(STUDENTS_FOUND);
  },

  get: (ctx: SessionContext, id: string) => rows.get(getDb(), ctx, id),

  checkDuplicate: async (ctx: SessionContext, input: Phones & WithSeats = {}) => ({
    matches: await findDuplicates(getDb(), ctx, fieldsOf(input, ['phone', 'parentPhone']), input),
  }),

  async getProfile(ctx: SessionContext, id: string) {
    const student = await rows.get(getDb(), ctx, id);
    return student && readProfile(getDb(), ctx, student);
  },

  listActiveEnrollments(ctx: SessionContext, asked: string[] | ({ ids: string[] } & AsShown)) {
    const { ids, ...only } = Array.isArray(asked) ? { ids: asked } : { ...asked };
    return readActiveEnrolments(getDb(), ctx, Array.isArray(ids) ? ids : [], only);
  },

  async create(ctx: SessionContext, input: StudentInput) {
    await requirePermission(ctx, 'students.create');
    const tenantId = requireTenant(ctx);
    const db = getDb();
    const fields = fieldsOf(input, FIELDS, { camelFirst: ['academicYear', 'branchId'] });
    await assertOwnReferences(db, ctx, { Branch: [branches, fields.branchId] });
    const branchId = fields.branchId ?? (await getBranchOfNew(db, ctx));
    const student = await insertStudent(db, { ...fields, tenantId, branchId });
    await recordActivity(ctx, 'student.create', `Created student: ${student.fullName}`, about(student));
    return student;
  },

  async update(ctx: SessionContext, { id, patch }: { id: string; patch: Partial<StudentInput> }) {
    await requirePermission(ctx, 'students.edit');
    const db = getDb();
    const before = await rows.find(db, ctx, id);
    const changes = asStored(fieldsOf(patch, FIELDS, { camelFirst: ['branchId'] }));
    await assertOwnReferences(db, ctx, { Branch: [branches, changes.branchId] });
    const student = await rows.update(db, ctx, id, changes).catch(rethrowFriendly);
    await recordActivity(ctx, 'student.update', `Updated student: ${student.fullName}`, about(student));
    // The desk doesn't wait for the mail server.
    if ('email' in changes) void finishBeforeEnd(notifyOldEmailOfChange(student, before.email));
    return student;
  },

  /** Throws if the student has check-ins. With `force` they are deleted too. */
  async delete(ctx: SessionContext, input: string | { id: string; force?: boolean }) {
    await requirePermission(ctx, 'students.delete');
    const { id, force } = typeof input === 'string' ? { id: input, force: false } : input;
    const his = and(ofTenant(ctx, checkins), eq(checkins.studentId, id));
    const { student, count } = await getDb()
      .transaction(async db => {
        const enrolments = await db
          .select({ groupId: subscriptions.groupId, status: subscriptions.status })
          .from(subscriptions)
          .where(and(ofTenant(ctx, subscriptions), eq(subscriptions.studentId, id)))
          .for('update');
        const seatedIn = enrolments.filter(({ status }) => status === 'active').map(({ groupId }) => groupId);
        return freeingSeats(db, ctx, seatedIn, async () => {
          // Counted after the lock, so that a check-in that is being stored at this moment counts.
          const [student, count] = await together(
            () => rows.lock(db, ctx, id),
            () => db.$count(checkins, his),
          );
          if (count && force !== true) {
            const message = `Student has ${count} attendance record(s). Confirm to delete them along with the student.`;
            throw codedError('STUDENT_HAS_ATTENDANCE', message, { attendanceCount: count });
          }
          if (count) await db.delete(checkins).where(his);
          await rows.remove(db, ctx, id);
          return { student, count };
        });
      })
      .catch(rethrowBlocked);

    const along = count ? ` (with ${count} attendance record(s))` : '';
    await recordActivity(
      ctx,
      'student.delete',
      `Deleted student: ${student.fullName}${along}`,
      about(student),
    );
    return { ok: true, attendanceDeleted: count };
  },
};

export function registerStudentsHandlers() {
  register('students', studentOperations);
}

const about = ({ id }: Student) => ({ resourceType: 'student', resourceId: id });

/** Imported students have the same `createdAt`: without the id, their order would differ between pages. */
function newestFirst(ctx: SessionContext, shown: WithSeats, only: SQL | undefined, ...before: SQL[]) {
  const db = getDb();
  return db
    .select({ ...getTableColumns(students), ...seatsColumn(db, ctx, shown) })
    .from(students)
    .where(and(ofTenant(ctx, students), only))
    .orderBy(...before, desc(students.createdAt), students.id);
}

function rethrowBlocked(error: unknown): never {
  if (!(error instanceof StatementError) || error.code !== '23503') throw error;
  const { constraint } = error;
  const detail = error.detail || error.message;
  const named = constraint ? ` (${constraint})` : '';
  const message = `Student is still referenced by another record${named} and can't be deleted. ${detail}`;
  throw codedError('STUDENT_FK_BLOCKED', message, { constraint, detail });
}
