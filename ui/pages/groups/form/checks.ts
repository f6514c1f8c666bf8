import { timeToMinutes, type WeeklyLesson, weeklyLessons } from '../../../../common/schedule.ts';
import type { Semester } from '../../../../db/schema/index.ts';
import type { GroupWithRelations } from '../../../../host/handlers/groups.ts';
import type { TextKey } from '../../../shell/contexts/language.tsx';
import type { Message } from '../../../shell/data/errors.ts';
import type { GroupRecord } from './values.ts';

/* What is tested on the screen before a group is sent. */

type Check = [broken: boolean, message: TextKey];

function requirements({ name, scheduleJson: schedule, ...record }: GroupRecord): Check[] {
  return [
    [!name, 'groups.validation.name_required'],
    [!record.semesterId, 'groups.validation.semester_required'],
    [!record.subjectId, 'groups.validation.subject_required'],
    [!record.teacherId, 'groups.validation.teacher_required'],
    [schedule.days.length === 0, 'groups.validation.day_required'],
    [!schedule.start_time || !schedule.end_time, 'groups.validation.time_required'],
  ];
}

const lacksLink = ({ deliveryMode, meetingUrl }: GroupRecord) => deliveryMode === 'online' && !meetingUrl;

/** Something that every group needs is still empty. */
export const isIncomplete = (record: GroupRecord) =>
  requirements(record).some(([broken]) => broken) || lacksLink(record);

export function validateBasics(record: GroupRecord) {
  const endsLater = (lesson: WeeklyLesson) => timeToMinutes(lesson.endTime) > timeToMinutes(lesson.startTime);
  const checks: Check[] = [
    ...requirements(record),
    [!weeklyLessons(record).every(endsLater), 'groups.validation.end_after_start'],
    [record.capacity < 1, 'groups.validation.capacity_min'],
    [lacksLink(record), 'groups.validation.meeting_url_required'],
  ];
  return checks.find(([broken]) => broken)?.[1];
}

export const checkCapacityAgainstOccupancy = ({ capacity }: GroupRecord, count = 0): Message | undefined =>
  capacity < count ? { key: 'groups.validation.capacity_below_current', params: { count } } : undefined;

type Neighbour = Pick<
  GroupWithRelations,
  'name' | 'teacherId' | 'semesterId' | 'scheduleJson' | 'hybridDaySettings' | 'deliveryMode'
>;
type Term = Pick<Semester, 'id' | 'startDate' | 'endDate'>;

export interface Conflict {
  over: 'teacher' | 'location';
  /** The other group, and those of its lessons that are in the way. */
  name: string;
  lessons: WeeklyLesson[];
}

/** Where the group would need a teacher or a room that one of the `others` has at that hour. */
export function detectScheduleConflicts(
  record: GroupRecord,
  others: readonly Neighbour[],
  semesters: readonly Term[],
): Conflict[] {
  const termOf = (id: string) => semesters.find(semester => semester.id === id);
  const ownLessons = weeklyLessons(record);
  return others
    .filter(({ semesterId }) => semesterId && mayCoincide(termOf(record.semesterId), termOf(semesterId)))
    .flatMap(other => {
      const theirLessons = weeklyLessons(other);
      const clashing = (needsSame: (own: WeeklyLesson, theirs: WeeklyLesson) => boolean) =>
        ownLessons.flatMap(own => theirLessons.filter(it => overlap(own, it) && needsSame(own, it)));
      const sameTeacher = () => other.teacherId === record.teacherId;
      return [
        { over: 'teacher', name: other.name, lessons: clashing(sameTeacher) } as const,
        { over: 'location', name: other.name, lessons: clashing(sameRoom) } as const,
      ];
    })
    .filter(({ lessons }) => lessons.length > 0);
}

/** A semester that is not known, an archived one, is given no benefit of the doubt. */
const mayCoincide = (a?: Term, b?: Term) =>
  !a || !b || (a.startDate <= b.endDate && b.startDate <= a.endDate);

/** One lesson may begin the minute that the other ends. */
const overlap = (a: WeeklyLesson, b: WeeklyLesson) =>
  a.weekday === b.weekday &&
  timeToMinutes(a.startTime) < timeToMinutes(b.endTime) &&
  timeToMinutes(b.startTime) < timeToMinutes(a.endTime);

const roomOf = ({ deliveryMode, location }: WeeklyLesson) =>
  deliveryMode === 'online' ? undefined : location?.trim().toLowerCase();

const sameRoom = (a: WeeklyLesson, b: WeeklyLesson) => Boolean(roomOf(a)) && roomOf(a) === roomOf(b);
