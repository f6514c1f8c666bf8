import { and, desc, inArray, type SQLWrapper } from 'drizzle-orm';
import type { PgColumn } from 'drizzle-orm/pg-core';
import { type Database, schema } from '../../../db/client.ts';
import type { Caller } from '../identity/tenant.ts';
import { byId, ofTenant, referredBy } from '../rows.ts';

const { groups, students, subjects, subscriptions, teachers } = schema;

export type EnrolmentWithRelations = Awaited<ReturnType<typeof listEnrolments>>[number];

/** Newest first. Three queries at once, since a join would repeat each group for all its students. */
export async function listEnrolments(
  db: Database,
  ctx: Caller,
  wanted: { groupIds?: string[]; limit?: number },
) {
  const listed = and(
    ofTenant(ctx, subscriptions),
    wanted.groupIds && inArray(subscriptions.groupId, wanted.groupIds),
  );
  const order = [desc(subscriptions.createdAt), subscriptions.id];
  const newest = db
    .select()
    .from(subscriptions)
    .where(listed)
    .orderBy(...order);
  const idsIn = (id: PgColumn) => {
    const ids = db.select({ id }).from(subscriptions).where(listed);
    return wanted.limit ? ids.orderBy(...order).limit(wanted.limit) : ids;
  };
  const [enrolments, studentsById, groupsById] = await Promise.all([
    wanted.limit ? newest.limit(wanted.limit) : newest,
    readStudents(db, ctx, idsIn(subscriptions.studentId)).then(byId),
    readGroups(db, ctx, idsIn(subscriptions.groupId)).then(byId),
  ]);
  return enrolments.map(enrolment => ({
    ...enrolment,
    student: studentsById.get(enrolment.studentId) ?? null,
    group: groupsById.get(enrolment.groupId) ?? null,
  }));
}

function readStudents(db: Database, ctx: Caller, ids: SQLWrapper) {
  const { id, fullName, phone, parentPhone } = students;
  return db
    .select({ id, fullName, phone, parentPhone })
    .from(students)
    .where(and(ofTenant(ctx, students), inArray(id, ids)));
}

function readGroups(db: Database, ctx: Caller, ids: SQLWrapper) {
  const { id, name, capacity, subjectId, teacherId } = groups;
  return db
    .select({
      id,
      name,
      capacity,
      subjectId,
      teacherId,
      subject: { id: subjects.id, name: subjects.name },
      teacher: { id: teachers.id, name: teachers.name },
    })
    .from(groups)
    .leftJoin(subjects, referredBy(ctx, subjects, subjectId))
    .leftJoin(teachers, referredBy(ctx, teachers, teacherId))
    .where(and(ofTenant(ctx, groups), inArray(id, ids)));
}
