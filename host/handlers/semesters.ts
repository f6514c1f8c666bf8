import { and, desc, eq } from 'drizzle-orm';
import { type Database, getDb, schema } from '../../db/client.ts';
import type { Semester } from '../../db/schema/index.ts';
import { requirePermission } from '../lib/identity/permissions.ts';
import type { SessionContext } from '../lib/identity/session.ts';
import { requireTenant } from '../lib/identity/tenant.ts';
import { refused } from '../lib/reasons.ts';
import { register } from '../lib/registry.ts';
import { fieldsOf, ofTenant, ownedRows } from '../lib/rows.ts';

const { groups, semesters } = schema;
const rows = ownedRows(semesters, 'Semester');

const FIELDS = ['name', 'startDate', 'endDate', 'status'] as const;
export type SemesterInput = Pick<Semester, 'name' | 'startDate' | 'endDate'> & {
  status?: Semester['status'];
};

export const semesterOperations = {
  list: (ctx: SessionContext) => listSemesters(ctx, 'active'),
  listArchived: (ctx: SessionContext) => listSemesters(ctx, 'inactive'),
  listAll: (ctx: SessionContext) => listSemesters(ctx),
  get: (ctx: SessionContext, id: string) => rows.get(getDb(), ctx, id),
  countGroups: (ctx: SessionContext, id: string) => countGroups(getDb(), ctx, id),

  async create(ctx: SessionContext, input: SemesterInput) {
    await requirePermission(ctx, 'semesters.create');
    const { status, ...fields } = fieldsOf(input, FIELDS);
    const values = { ...fields, status: status ?? 'active', tenantId: requireTenant(ctx) };
    const [semester] = await getDb().insert(semesters).values(values).returning();
    return semester as Semester;
  },

  async update(ctx: SessionContext, { id, patch }: { id: string; patch: Partial<SemesterInput> }) {
    await requirePermission(ctx, 'semesters.edit');
    return rows.update(getDb(), ctx, id, fieldsOf(patch, FIELDS));
  },

  async archive(ctx: SessionContext, id: string) {
    await requirePermission(ctx, 'semesters.edit');
    return rows.update(getDb(), ctx, id, { status: 'inactive' });
  },

  async restore(ctx: SessionContext, id: string) {
    await requirePermission(ctx, 'semesters.edit');
    return rows.update(getDb(), ctx, id, { status: 'active' });
  },

  async delete(ctx: SessionContext, id: string) {
    await requirePermission(ctx, 'semesters.delete');
    return getDb().transaction(async db => {
      // Locked first, so that a group that is being linked at this moment is either counted below or refused.
      await rows.lock(db, ctx, id);
      if (await countGroups(db, ctx, id))
        throw refused('semester_has_groups', 'Cannot delete: semester has groups linked to it');
      await rows.remove(db, ctx, id);
      return { ok: true };
    });
  },
};

export function registerSemestersHandlers() {
  register('semesters', semesterOperations);
}

function listSemesters(ctx: SessionContext, status?: Semester['status']) {
  return getDb()
    .select()
    .from(semesters)
    .where(and(ofTenant(ctx, semesters), status && eq(semesters.status, status)))
    .orderBy(desc(semesters.startDate), semesters.name);
}

function countGroups(db: Database, ctx: SessionContext, id: string) {
  return db.$count(groups, and(ofTenant(ctx, groups), eq(groups.semesterId, id)));
}
