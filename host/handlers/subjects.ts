import { and, count, desc, eq, inArray, ne, type SQL } from 'drizzle-orm';
import { type Database, getDb, schema } from '../../db/client.ts';
import type { Subject, Teacher } from '../../db/schema/index.ts';
import { requirePermission } from '../lib/identity/permissions.ts';
import type { SessionContext } from '../lib/identity/session.ts';
import { readOfCentre, requireTenant } from '../lib/identity/tenant.ts';
import { assertGiven } from '../lib/input.ts';
import { listOfferedGroups, listOfferedSubjects, loadOfferTree } from '../lib/public-offer.ts';
import { refused } from '../lib/reasons.ts';
import { register } from '../lib/registry.ts';
import {
  type AsShown,
  assertOwnReferences,
  fieldsOf,
  inUse,
  inUseAsShown,
  ofTenant,
  ownedRows,
  referredBy,
} from '../lib/rows.ts';

const { groups, subjects, subjectTeachers, teachers } = schema;
const rows = ownedRows(subjects, 'Subject');

const FIELDS = ['name', 'level', 'courseCode', 'status'] as const;
type SubjectPatch = Partial<Pick<Subject, (typeof FIELDS)[number]>>;
type SubjectInput = SubjectPatch & { name: string; teacherIds?: string[] };

export type SubjectWithRelations = Subject & {
  assignedTeachers: Pick<Teacher, 'id' | 'name' | 'imagePath'>[];
  groupsCount: number;
};

export const subjectOperations = {
  listPublic: (only?: AsShown) => readOfCentre(null, db => listOfferedSubjects(db, only), []),
  listPublicTree: (only?: AsShown) => readOfCentre(null, db => loadOfferTree(db, only), []),
  listGroupsPublic: (subjectId: string) => readOfCentre(null, db => listOfferedGroups(db, subjectId), []),

  list: (ctx: SessionContext) => listSubjects(ctx, inUse(ctx, subjects), ne(subjects.status, 'archived')),
  listArchived: (ctx: SessionContext, only?: AsShown) =>
    listSubjects(ctx, inUseAsShown(ctx, subjects, only), eq(subjects.status, 'archived')),

  async get(ctx: SessionContext, id: string) {
    const subject = await rows.get(getDb(), ctx, id);
    return subject && withRelations(getDb(), ctx, subject);
  },

  async create(ctx: SessionContext, input: SubjectInput) {
    await requirePermission(ctx, 'subjects.create');
    const { level, status, ...fields } = fieldsOf(input, FIELDS, { camelFirst: FIELDS });
    const values = {
      ...fields,
      level: level || null,
      status: status || 'active',
      tenantId: requireTenant(ctx),
    };
    return getDb().transaction(async db => {
      const [subject] = (await db.insert(subjects).values(values).returning()) as [Subject];
      if (Array.isArray(input.teacherIds)) await linkTeachers(db, ctx, subject, input.teacherIds);
      return withRelations(db, ctx, subject);
    });
  },

  /** Without `teacherIds` the subject keeps its teachers. */
  async update(
    ctx: SessionContext,
    { id, patch, teacherIds }: { id: string; patch: SubjectPatch; teacherIds?: string[] },
  ) {
    await requirePermission(ctx, 'subjects.edit');
    const changes = fieldsOf(patch, FIELDS, { camelFirst: FIELDS });
    if (changes.level === '') changes.level = null;
    return getDb().transaction(async db => {
      const subject = await rows.update(db, ctx, id, changes);
      if (Array.isArray(teacherIds)) {
        await db
          .delete(subjectTeachers)
          .where(and(eq(subjectTeachers.subjectId, id), ofTenant(ctx, subjectTeachers)));
        await linkTeachers(db, ctx, subject, teacherIds);
      }
      return withRelations(db, ctx, subject);
    });
  },

  async setStatus(ctx: SessionContext, { id, status }: Pick<Subject, 'id' | 'status'>) {
    await requirePermission(ctx, 'subjects.edit');
    assertGiven({ status });
    if (status !== 'inactive') return rows.update(getDb(), ctx, id, { status });
    return getDb().transaction(async db => {
      await lockUnused(db, ctx, id, 'Cannot deactivate: subject has groups');
      return rows.update(db, ctx, id, { status });
    });
  },

  async archive(ctx: SessionContext, id: string) {
    await requirePermission(ctx, 'subjects.edit');
    return rows.update(getDb(), ctx, id, { status: 'archived' });
  },

  /** Restored subjects are inactive: families only see them after staff have activated them. */
  async restore(ctx: SessionContext, id: string) {
    await requirePermission(ctx, 'subjects.edit');
    return rows.update(getDb(), ctx, id, { status: 'inactive' });
  },

  async delete(ctx: SessionContext, id: string) {
    await requirePermission(ctx, 'subjects.delete');
    return getDb().transaction(async db => {
      await lockUnused(db, ctx, id, 'Cannot delete: subject has groups');
      await rows.remove(db, ctx, id); // the database deletes its links to teachers
      return { ok: true };
    });
  },
};

export function registerSubjectsHandlers() {
  register('subjects', subjectOperations, ['listPublic', 'listPublicTree', 'listGroupsPublic']);
}

async function listSubjects(ctx: SessionContext, ...conditions: (SQL | undefined)[]) {
  const found = await getDb()
    .select()
    .from(subjects)
    .where(and(...conditions))
    .orderBy(desc(subjects.createdAt), subjects.name);
  return attachTeachersAndGroups(getDb(), ctx, found);
}

async function withRelations(db: Database, ctx: SessionContext, subject: Subject) {
  const [attached] = await attachTeachersAndGroups(db, ctx, [subject]);
  return attached as SubjectWithRelations;
}

async function attachTeachersAndGroups(
  db: Database,
  ctx: SessionContext,
  found: Subject[],
): Promise<SubjectWithRelations[]> {
  if (found.length === 0) return [];
  const ids = found.map(({ id }) => id);
  const [links, counts] = await Promise.all([
    db
      .select({
        subjectId: subjectTeachers.subjectId,
        teacher: { id: teachers.id, name: teachers.name, imagePath: teachers.imagePath },
      })
      .from(subjectTeachers)
      .innerJoin(teachers, referredBy(ctx, teachers, subjectTeachers.teacherId))
      .where(and(ofTenant(ctx, subjectTeachers), inArray(subjectTeachers.subjectId, ids)))
      .orderBy(teachers.name),
    db
      .select({ subjectId: groups.subjectId, total: count() })
      .from(groups)
      .where(and(ofTenant(ctx, groups), inArray(groups.subjectId, ids)))
      .groupBy(groups.subjectId),
  ]);
  const linksOf = Map.groupBy(links, link => link.subjectId);
  const countOf = new Map(counts.map(({ subjectId, total }) => [subjectId, total]));
  return found.map(subject => ({
    ...subject,
    assignedTeachers: linksOf.get(subject.id)?.map(link => link.teacher) ?? [],
    groupsCount: countOf.get(subject.id) ?? 0,
  }));
}

async function linkTeachers(
  db: Database,
  ctx: SessionContext,
  { id, tenantId }: Subject,
  teacherIds: string[],
) {
  if (teacherIds.length === 0) return;
  await assertOwnReferences(db, ctx, { Teacher: [teachers, teacherIds] });
  await db
    .insert(subjectTeachers)
    .values(teacherIds.map(teacherId => ({ tenantId, subjectId: id, teacherId })));
}

/** Locked first, so that a group that is being linked at this moment is either counted or has to wait. */
async function lockUnused(db: Database, ctx: SessionContext, id: string, refusal: string) {
  await rows.lock(db, ctx, id);
  if (await db.$count(groups, and(ofTenant(ctx, groups), eq(groups.subjectId, id))))
    throw refused('subject_has_groups', refusal);
}
