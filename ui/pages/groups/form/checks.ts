import { timeToMinutes, type WeeklyLesson, weeklyLessons } from '../../../../common/schedule.ts';
import type { Semester } from '../../../../db/schema/index.ts';
import type { GroupWithRelations } from '../../../../host/handlers/groups.ts';
import type { Message } from '../../../shell/data/errors.ts';
import { meetingOf } from './meeting.ts';
import type { GroupRecord, GroupValues } from './values.ts';

/* What is tested on the screen before a group is sent. */

/** By the field of the form that it is about. */
type Faults = { [K in keyof GroupValues]?: Message | false };

const requirements = ({ name, scheduleJson: schedule, ...record }: GroupRecord): Faults => ({
  name: !name && 'groups.validation.name_required',
  semesterId: !record.semesterId && 'groups.validation.semester_required',
  subjectId: !record.subjectId && 'groups.validation.subject_required',
  teacherId: !record.teacherId && 'groups.validation.teacher_required',
  days: schedule.days.length === 0 && 'groups.validation.day_required',
  startTime: (!schedule.start_time || !schedule.end_time) && 'groups.validation.time_required',
});

/** A new Zoom group is given a meeting where it names none and the centre is connected to Zoom. */
export const getsMeeting = (record: GroupRecord, isZoomConnected?: boolean) =>
  Boolean(isZoomConnected) && record.meetingProvider === 'zoom' && !record.meetingUrl && !record.meetingId;

const lacksLink = (record: GroupRecord, isZoomConnected?: boolean) =>
  record.deliveryMode === 'online' && !record.meetingUrl && !getsMeeting(record, isZoomConnected);

/** Something that every group needs is still empty. */
export const isIncomplete = (record: GroupRecord, isZoomConnected?: boolean) =>
  Object.values(requirements(record)).some(Boolean) || lacksLink(record, isZoomConnected);

export const endsLater = ({ startTime, endTime }: Pick<WeeklyLesson, 'startTime' | 'endTime'>) =>
  timeToMinutes(endTime) > timeToMinutes(startTime);

export const validateBasics = (record: GroupRecord, isZoomConnected?: boolean, occupancy = 0): Faults => ({
  ...requirements(record),
  entries: !weeklyLessons(record).every(endsLater) && 'groups.validation.end_after_start',
  capacity:
    (record.capacity < 1 && 'groups.validation.capacity_min') ||
    checkCapacityAgainstOccupancy(record, occupancy),
  meetingUrl: lacksLink(record, isZoomConnected) && 'groups.validation.meeting_url_required',
});

const checkCapacityAgainstOccupancy = ({ capacity }: GroupRecord, count: number): Message | false =>
  capacity < count && { key: 'groups.validation.capacity_below_current', params: { count } };

type Neighbour = Pick<
  GroupWithRelations,
  'name' | 'teacherId' | 'semesterId' | 'scheduleJson' | 'hybridDaySettings' | 'deliveryMode' | 'meetingUrl'
> & { branchId?: string | null };
type Term = Pick<Semester, 'id' | 'startDate' | 'endDate'>;

export interface Conflict {
  over: 'teacher' | 'location';
  /** The other group, and those of its lessons that are in the way. */
  name: string;
  lessons: WeeklyLesson[];
}

/**
 * Where the group would need a teacher or a room that one of the `others` has at that hour. They are those of all
 * branches: a teacher can't be in two, while each has its own "Room 1".
 */
export function detectScheduleConflicts(
  record: GroupRecord & Pick<Neighbour, 'branchId'>,
  others: readonly Neighbour[],
  semesters: readonly Term[],
): Conflict[] {
  return contemporaries(record, others, semesters)
    .flatMap(other => {
      const sameTeacher = () => other.teacherId === record.teacherId;
      const inOneBranch = !record.branchId || !other.branchId || other.branchId === record.branchId;
      const oneRoom = (own: WeeklyLesson, theirs: WeeklyLesson) => inOneBranch && sameRoom(own, theirs);
      return [
        { over: 'teacher', name: other.name, lessons: clashing(record, other, sameTeacher) } as const,
        { over: 'location', name: other.name, lessons: clashing(record, other, oneRoom) } as const,
      ];
    })
    .filter(({ lessons }) => lessons.length > 0);
}

/** The first of the `others` whose students would come into the same online meeting at the same hour. */
export const findMeetingShared = (
  record: GroupRecord,
  others: readonly Neighbour[],
  semesters: readonly Term[],
) => contemporaries(record, others, semesters).find(other => clashing(record, other, sameMeeting).length > 0);

function contemporaries(record: GroupRecord, others: readonly Neighbour[], semesters: readonly Term[]) {
  const termOf = (id: string) => semesters.find(semester => semester.id === id);
  return others.filter(
    ({ semesterId }) => semesterId && mayCoincide(termOf(record.semesterId), termOf(semesterId)),
  );
}

/** The other group's lessons at an hour of the record's own that need the same as that. */
function clashing(
  record: GroupRecord,
  other: Neighbour,
  needsSame: (own: WeeklyLesson, theirs: WeeklyLesson) => boolean,
) {
  const theirLessons = weeklyLessons(other);
  return weeklyLessons(record).flatMap(own =>
    theirLessons.filter(theirs => overlap(own, theirs) && needsSame(own, theirs)),
  );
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

const linkOf = ({ deliveryMode, meetingUrl }: WeeklyLesson) =>
  deliveryMode !== 'offline' && meetingUrl ? meetingOf(meetingUrl) : undefined;

const sameMeeting = (a: WeeklyLesson, b: WeeklyLesson) => Boolean(linkOf(a)) && linkOf(a) === linkOf(b);
