import { today } from '../../../../common/day.ts';
import { timeToMinutes, type WeeklyLesson, weeklyLessons } from '../../../../common/schedule.ts';
import { fold } from '../../../../common/search.ts';
import type { Group, Semester } from '../../../../db/schema/index.ts';
import { differ } from '../../../shell/data/changes.ts';
import type { Message } from '../../../shell/data/errors.ts';
import { listTraits } from '../../../shell/display/format.ts';
import type { GroupRecord, GroupValues } from './values.ts';

/** Keyed by form field. */
type Faults = { [K in keyof GroupValues]?: Message | false };

const requirements = ({ name, scheduleJson: schedule, ...record }: GroupRecord): Faults => ({
  name: !name && 'groups.validation.name_required',
  semesterId: !record.semesterId && 'groups.validation.semester_required',
  subjectId: !record.subjectId && 'groups.validation.subject_required',
  teacherId: !record.teacherId && 'groups.validation.teacher_required',
  days: schedule.days.length === 0 && 'groups.validation.day_required',
  startTime: (!schedule.start_time || !schedule.end_time) && 'groups.validation.time_required',
});

/** Whether the host will create a Zoom meeting for a new group. */
export const getsMeeting = (record: GroupRecord, isZoomConnected?: boolean) =>
  Boolean(isZoomConnected) && record.meetingProvider === 'zoom' && !record.meetingUrl && !record.meetingId;

const lacksLink = (record: GroupRecord, isZoomConnected?: boolean) =>
  record.deliveryMode === 'online' && !record.meetingUrl && !getsMeeting(record, isZoomConnected);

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

/** The fields that conflicts depend on, of a stored group or of one that is about to be saved. */
export type Scheduled = Pick<
  Group,
  'teacherId' | 'scheduleJson' | 'hybridDaySettings' | 'deliveryMode' | 'meetingUrl'
> & {
  branchId?: string | null;
  semester?: Pick<Semester, 'startDate' | 'endDate'> | null;
};
type OtherGroup = Scheduled &
  Pick<Group, 'name' | 'semesterId'> & {
    branch?: { name: string } | null;
    teacher?: { name: string } | null;
    isDeserted?: boolean;
  };

export interface Conflict {
  over: 'teacher' | 'location';
  /** The other group, with its branch if the teacher is taken, or its teacher if the room is. */
  name: string;
  /** It has no students any more. */
  isDeserted?: boolean;
  /** Its lessons at the same time. */
  lessons: WeeklyLesson[];
}

/**
 * Finds other groups with the same teacher or room at the same time. `others` are the groups of all branches. Conflicts
 * that existed `before` an edit are left out.
 */
export const detectScheduleConflicts = (
  group: Scheduled,
  others: readonly OtherGroup[],
  before?: Scheduled,
): Conflict[] =>
  others
    .flatMap(other =>
      (['teacher', 'location'] as const).map(over => {
        const known = before ? findClashes(before, other, over) : [];
        const clashes = findClashes(group, other, over).filter(clash =>
          known.every(old => differ(old, clash)),
        );
        const beside = over === 'teacher' ? other.branch : other.teacher;
        return {
          over,
          name: listTraits(other.name, beside?.name),
          isDeserted: other.isDeserted,
          lessons: clashes.map(({ theirs }) => theirs),
        };
      }),
    )
    .filter(({ lessons }) => lessons.length > 0);

/** The other group's lessons that conflict with one of the group's own, whose time is `at`. */
function findClashes(group: Scheduled, other: OtherGroup, over: keyof typeof CONFLICTS) {
  if (!other.semesterId || !mayCoincide(group.semester, other.semester)) return [];
  const theirLessons = weeklyLessons(other);
  return weeklyLessons(group).flatMap(own =>
    theirLessons
      .filter(theirs => overlap(own, theirs) && CONFLICTS[over](group, other, own, theirs))
      .map(theirs => ({ at: [own.startTime, own.endTime], theirs })),
  );
}

/** A group with a Zoom lesson at the same time as one for which Zoom is to make the meeting. */
export const findOnZoom = (group: Scheduled, others: readonly OtherGroup[]) =>
  others.find(other => findClashes(group, other, 'zoom').length > 0);

/** From today on. A missing semester counts as overlapping. */
function mayCoincide(...semesters: Scheduled['semester'][]) {
  const known = semesters.filter(semester => !!semester);
  const starts = [today(), ...known.map(({ startDate }) => startDate)];
  return known.every(({ endDate }) => starts.every(start => start <= endDate));
}

/** A lesson can begin when the other ends. */
const overlap = (a: WeeklyLesson, b: WeeklyLesson) =>
  a.weekday === b.weekday &&
  timeToMinutes(a.startTime) < timeToMinutes(b.endTime) &&
  timeToMinutes(b.startTime) < timeToMinutes(a.endTime);

/** القاعة 1 and قاعة-1 are one room, but 1-2 isn't 12. */
const roomOf = ({ location }: WeeklyLesson) =>
  fold(location ?? '')
    .replace(/(?<!\d)[^\p{L}\d]|[^\p{L}\d](?!\d)/gu, '')
    .replace(/^\u0627\u0644/, ''); // ال

const isOnZoom = ({ deliveryMode, meetingUrl }: WeeklyLesson) =>
  deliveryMode !== 'offline' && /\bzoom\.\w+\//i.test(meetingUrl ?? '');

const sameRoom = (a: WeeklyLesson, b: WeeklyLesson) => Boolean(roomOf(a)) && roomOf(a) === roomOf(b);

type IsConflict = (group: Scheduled, other: Scheduled, own: WeeklyLesson, theirs: WeeklyLesson) => boolean;

/**
 * Teachers are compared across branches, but rooms only within one: each branch can have a "Room 1". All meetings that
 * Zoom makes belong to the centre's account, which can hold one at a time.
 */
const CONFLICTS = {
  teacher: (group, other) => Boolean(group.teacherId) && group.teacherId === other.teacherId,
  location: (group, other, own, theirs) =>
    (!group.branchId || !other.branchId || group.branchId === other.branchId) && sameRoom(own, theirs),
  zoom: (_group, _other, own, theirs) =>
    own.deliveryMode !== 'offline' && !own.meetingUrl && isOnZoom(theirs),
} satisfies Record<string, IsConflict>;
