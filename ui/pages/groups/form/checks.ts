import { timeToMinutes, type WeeklyLesson, weeklyLessons } from '../../../../common/schedule.ts';
import type { Group, Semester } from '../../../../db/schema/index.ts';
import { differ } from '../../../shell/data/changes.ts';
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

/** A group as far as it can be in another's way: one that is stored, or that a form is about to store. */
export type Scheduled = Pick<
  Group,
  'teacherId' | 'scheduleJson' | 'hybridDaySettings' | 'deliveryMode' | 'meetingUrl'
> & {
  branchId?: string | null;
  /** It comes with the group: one that is archived is on no list. */
  semester?: Pick<Semester, 'startDate' | 'endDate'> | null;
};
type Neighbour = Scheduled & Pick<Group, 'name' | 'semesterId'>;

export interface Conflict {
  over: 'teacher' | 'location';
  /** The other group, and those of its lessons that are in the way. */
  name: string;
  lessons: WeeklyLesson[];
}

/**
 * Where the group needs a teacher or a room that one of the `others` has at that hour. They are those of all
 * branches. What clashed in the same way `before` an edit is no fault of the edit's.
 */
export const detectScheduleConflicts = (
  group: Scheduled,
  others: readonly Neighbour[],
  before?: Scheduled,
): Conflict[] =>
  others
    .flatMap(other =>
      (['teacher', 'location'] as const).map(over => {
        const known = before ? clashing(before, other, over) : [];
        const clashes = clashing(group, other, over).filter(clash => known.every(old => differ(old, clash)));
        return { over, name: other.name, lessons: clashes.map(({ theirs }) => theirs) };
      }),
    )
    .filter(({ lessons }) => lessons.length > 0);

/** The first of the `others` whose students would come into the same online meeting at the same hour. */
export const findMeetingShared = (group: Scheduled, others: readonly Neighbour[]) =>
  others.find(other => clashing(group, other, 'meeting').length > 0);

/** The other group's lessons at an hour of the group's own, `at`, that need the same as that. */
function clashing(group: Scheduled, other: Neighbour, over: keyof typeof SHARED) {
  if (!other.semesterId || !mayCoincide(group.semester, other.semester)) return [];
  const theirLessons = weeklyLessons(other);
  return weeklyLessons(group).flatMap(own =>
    theirLessons
      .filter(theirs => overlap(own, theirs) && SHARED[over](group, other, own, theirs))
      .map(theirs => ({ at: [own.startTime, own.endTime], theirs })),
  );
}

/** One without dates is given no benefit of the doubt. */
const mayCoincide = (a: Scheduled['semester'], b: Scheduled['semester']) =>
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

type IsShared = (group: Scheduled, other: Scheduled, own: WeeklyLesson, theirs: WeeklyLesson) => boolean;

/** What two groups can't both have at one hour. A teacher can't be in two branches, while each has its own "Room 1". */
const SHARED = {
  teacher: (group, other) => Boolean(group.teacherId) && group.teacherId === other.teacherId,
  location: (group, other, own, theirs) =>
    (!group.branchId || !other.branchId || group.branchId === other.branchId) && sameRoom(own, theirs),
  meeting: (_group, _other, own, theirs) => sameMeeting(own, theirs),
} satisfies Record<string, IsShared>;
