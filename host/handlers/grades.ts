import { and, eq, ne } from 'drizzle-orm';
import { getDb, schema } from '../../db/client.ts';
import type { Grade } from '../../db/schema/index.ts';
import { listGrades } from '../lib/grades.ts';
import { requirePermission } from '../lib/identity/permissions.ts';
import type { SessionContext } from '../lib/identity/session.ts';
import { getActiveTenantId, readOfCentre, requireTenant, tenantIdFor } from '../lib/identity/tenant.ts';
import { register } from '../lib/registry.ts';
import { fieldsOf, inUse, ofTenant, ownedRows } from '../lib/rows.ts';

/* Students and subjects store their grade level's name, not its id, and keep it if the level is renamed or deleted. */

const { grades, students, subjects } = schema;
const rows = ownedRows(grades, 'Grade');

type GradeInput = { name: string; status?: string };

export const gradeOperations = {
  async list() {
    console.log('[grades:list] tenant:', getActiveTenantId());
    const found = await readOfCentre(null, () => listGrades(getDb(), null, eq(grades.status, 'active')), []);
    console.log('[grades:list] rows:', found.length);
    return found;
  },

  listAll(ctx: SessionContext) {
    console.log('[grades:listAll] tenant of the user:', ctx.user.tenantId, 'used:', tenantIdFor(ctx));
    return listGrades(getDb(), ctx);
  },

  async create(ctx: SessionContext, { name, status }: GradeInput) {
    await requirePermission(ctx, 'grades.create');
    const values = { name, status: status ?? 'active', tenantId: requireTenant(ctx) };
    const [grade] = await getDb().insert(grades).values(values).returning();
    return grade as Grade;
  },

  async update(ctx: SessionContext, { id, patch }: { id: string; patch: Partial<GradeInput> }) {
    await requirePermission(ctx, 'grades.edit');
    const changes = fieldsOf(patch, ['name', 'status']);
    const before = await rows.find(getDb(), ctx, id);
    const isRenamed = changes.name !== undefined && changes.name !== before.name;
    const leftBehind = isRenamed ? await countHolders(ctx, before) : { students: 0, subjects: 0 };
    return { ...(await rows.update(getDb(), ctx, id, changes)), leftBehind };
  },

  async delete(ctx: SessionContext, id: string) {
    await requirePermission(ctx, 'grades.delete');
    const leftBehind = await countHolders(ctx, await rows.find(getDb(), ctx, id));
    await rows.remove(getDb(), ctx, id);
    return { ok: true, leftBehind };
  },
};

export function registerGradesHandlers() {
  register('grades', gradeOperations, ['list']);
}

/** How many students and subjects keep a name that no grade level has any more. */
async function countHolders(ctx: SessionContext, { id, name }: Grade) {
  const db = getDb();
  const [namesakes, ofStudents, ofSubjects] = await Promise.all([
    db.$count(grades, and(ofTenant(ctx, grades), eq(grades.name, name), ne(grades.id, id))),
    db.$count(students, and(inUse(ctx, students), eq(students.grade, name))),
    db.$count(subjects, and(inUse(ctx, subjects), eq(subjects.level, name))),
  ]);
  return namesakes ? { students: 0, subjects: 0 } : { students: ofStudents, subjects: ofSubjects };
}
