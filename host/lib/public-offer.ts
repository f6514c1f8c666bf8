import { and, eq, gte, isNull, or, sql } from 'drizzle-orm';
import { today } from '../../common/day.ts';
import { weeklyPlaces } from '../../common/schedule.ts';
import { type Database, schema } from '../../db/client.ts';
import type { Group, Semester } from '../../db/schema/index.ts';
import { branchOfGroup } from './branches.ts';
import { hasFreeSeat } from './enrolment/seats.ts';
import { mostExtraSeats } from './memberships/capacity.ts';
import { type AsShown, inUseAsShown, ofTenant, referredBy } from './rows.ts';

/* The subjects and groups that the centre offers to families. They can be read without signing in. */

const { branches, groups, semesters, subjects, teachers } = schema;

type Named = { id: string; name: string };
type OfferedSubject = Named & { level?: string | null; courseCode?: string | null };
export type OfferedGroup = ReturnType<typeof asOffered<Pick<Group, keyof typeof OFFERED_GROUP>>> & {
  semester?: Pick<Semester, 'name' | 'startDate' | 'endDate'> | null;
  branch?: string | null;
  membersOnly?: true;
};
export type PublicOfferTree = {
  teacher: Named;
  subjects: { subject: OfferedSubject; groups: OfferedGroup[] }[];
}[];

const OFFERED_GROUP = {
  id: groups.id,
  name: groups.name,
  capacity: groups.capacity,
  gender: groups.gender,
  scheduleJson: groups.scheduleJson,
  hybridDaySettings: groups.hybridDaySettings,
  deliveryMode: groups.deliveryMode,
};

/** Leaves out `hybridDaySettings`, which contains the meeting links: those are for students only. */
const asOffered = <G extends Pick<Group, 'scheduleJson' | 'hybridDaySettings' | 'deliveryMode'>>({
  hybridDaySettings,
  deliveryMode,
  ...group
}: G) => ({ ...group, hours: weeklyPlaces({ ...group, hybridDaySettings, deliveryMode }) });

export function listOfferedSubjects(db: Database, only?: AsShown) {
  return db
    .select({
      id: subjects.id,
      name: subjects.name,
      level: subjects.level,
      ...(only?.asShown && { courseCode: subjects.courseCode }),
    })
    .from(subjects)
    .where(and(inUseAsShown(null, subjects, only), eq(subjects.status, 'active')))
    .orderBy(subjects.name);
}

export async function listOfferedGroups(db: Database, subjectId: string) {
  if (!subjectId) return [];
  const offered = await db
    .select({ ...OFFERED_GROUP, subjectId: groups.subjectId })
    .from(groups)
    .where(and(ofTenant(null, groups), eq(groups.subjectId, subjectId), eq(groups.status, 'active')))
    .orderBy(groups.name);
  return offered.map(asOffered);
}

/**
 * `asShown` leaves out full groups and those whose semester is over. A group that only has seats for members is marked
 * with `membersOnly`. Grade, course code, semester and branch are included, to tell apart subjects and groups of the
 * same name.
 */
export async function loadOfferTree(db: Database, only?: AsShown): Promise<PublicOfferTree> {
  const offered = await db
    .select({
      teacher: { id: teachers.id, name: teachers.name },
      subject: { id: subjects.id, name: subjects.name },
      traits: { level: subjects.level, courseCode: subjects.courseCode },
      group: OFFERED_GROUP,
      semester: { name: semesters.name, startDate: semesters.startDate, endDate: semesters.endDate },
      branch: branches.name,
      isFull: only?.asShown ? sql<boolean>`not ${hasFreeSeat(db, null)}` : sql<boolean>`false`,
    })
    .from(groups)
    .innerJoin(subjects, referredBy(null, subjects, groups.subjectId))
    .innerJoin(teachers, referredBy(null, teachers, groups.teacherId))
    .leftJoin(semesters, referredBy(null, semesters, groups.semesterId))
    .leftJoin(branches, branchOfGroup(db, null))
    .where(
      and(
        ...[groups, subjects, teachers].map(table => inUseAsShown(null, table, only)),
        eq(groups.status, 'active'),
        eq(subjects.status, 'active'),
        only?.asShown && hasFreeSeat(db, null, mostExtraSeats(db, null)),
        only?.asShown && or(isNull(semesters.endDate), gte(semesters.endDate, today())),
      ),
    )
    .orderBy(teachers.name, subjects.name, groups.name);

  return gather(offered, row => row.teacher.id).map(ofTeacher => ({
    teacher: ofTeacher[0].teacher,
    subjects: gather(ofTeacher, row => row.subject.id).map(ofSubject => ({
      subject: { ...ofSubject[0].subject, ...(only?.asShown && ofSubject[0].traits) },
      groups: ofSubject.map(({ group, semester, branch, isFull }) => ({
        ...asOffered(group),
        ...(only?.asShown && { semester, branch }),
        ...(isFull && { membersOnly: true as const }),
      })),
    })),
  }));
}

const gather = <T>(rows: T[], keyOf: (row: T) => string) =>
  [...Map.groupBy(rows, keyOf).values()] as [T, ...T[]][];
