import { now } from '../../../../common/clock.ts';
import { textOrNull } from '../../../../common/input.ts';
import { scheduledWeekdays, weekdayKey } from '../../../../common/schedule.ts';
import type { Group, HybridDay, HybridDaySettings } from '../../../../db/schema/index.ts';
import type { GroupInput } from '../../../../host/handlers/groups.ts';
import { type DayEntry, entryOf, groupTimes, type Week } from './week.ts';

export type GroupValues = ReturnType<typeof valuesOf>;
export type GroupRecord = ReturnType<typeof toRecord>;

export function valuesOf(group: Partial<Group> = {}) {
  return {
    name: group.name ?? '',
    branchId: group.branchId ?? '',
    semesterId: group.semesterId ?? '',
    subjectId: group.subjectId ?? '',
    teacherId: group.teacherId ?? '',
    capacity: (group.capacity ?? 20) as number | null,
    monthlyFeeEgp: group.monthlyFeeEgp ?? null,
    gender: group.gender ?? 'mixed',
    status: 'active' as Group['status'], // also for a full group, which is stored as inactive
    location: group.scheduleJson?.location ?? '',
    meetingProvider: group.meetingProvider ?? 'manual',
    meetingUrl: group.meetingUrl ?? '',
    meetingId: group.meetingId ?? '',
    meetingPassword: group.meetingPassword ?? '',
    leadTimeOverrideMinutes: group.leadTimeOverrideMinutes ?? null,
    ...weekOf(group),
  };
}

function weekOf(group: Partial<Group>): Week {
  const startTime = group.scheduleJson?.start_time ?? '';
  const endTime = group.scheduleJson?.end_time ?? '';
  const toEntry = (day?: Partial<HybridDay>): DayEntry => ({
    mode: day?.mode ?? 'offline',
    startTime: day?.start_time || startTime,
    endTime: day?.end_time || endTime,
    meetingUrl: day?.meeting_url ?? '',
    location: day?.location ?? '',
  });
  const stored = Object.entries(group.hybridDaySettings ?? {});
  return {
    deliveryMode: group.deliveryMode ?? 'offline',
    days: scheduledWeekdays(group),
    entries: Object.fromEntries(stored.map(([day, entry]) => [weekdayKey(day), toEntry(entry)])),
    startTime,
    endTime,
  };
}

export function toRecord(values: GroupValues) {
  const { semesterId, subjectId, teacherId, monthlyFeeEgp, gender, status, deliveryMode, days } = values;
  const { startTime, endTime } = groupTimes(values);
  const location = deliveryMode === 'online' ? null : textOrNull(values.location);
  const remote = <T>(value: T) => (deliveryMode === 'offline' ? null : value);
  return {
    name: values.name.trim(),
    branchId: values.branchId || null,
    semesterId,
    subjectId,
    teacherId,
    capacity: values.capacity ?? 0,
    monthlyFeeEgp,
    gender,
    status,
    scheduleJson: { days, start_time: startTime, end_time: endTime, location },
    deliveryMode,
    meetingProvider: remote(values.meetingProvider),
    meetingUrl: remote(textOrNull(values.meetingUrl)),
    meetingId: remote(textOrNull(values.meetingId)),
    meetingPassword: remote(textOrNull(values.meetingPassword)),
    leadTimeOverrideMinutes: remote(values.leadTimeOverrideMinutes),
    hybridDaySettings: toDaySettings(values),
  } satisfies GroupInput;
}

/** Fields that are saved together: mixed from two people's changes, they could contradict each other. */
export const RECORD_PARTS: (keyof GroupRecord)[][] = [
  ['subjectId', 'teacherId'],
  ['scheduleJson', 'hybridDaySettings'],
  [
    'deliveryMode',
    'meetingProvider',
    'meetingUrl',
    'meetingId',
    'meetingPassword',
    'leadTimeOverrideMinutes',
  ],
];

/** Only hybrid groups show a link or room for each day. In other groups they are hidden, and must not be used. */
function toDaySettings(week: Week): HybridDaySettings {
  const { days, deliveryMode } = week;
  const isHybrid = deliveryMode === 'hybrid';
  const toDay = (entry: DayEntry): HybridDay => ({
    mode: isHybrid ? entry.mode : deliveryMode,
    start_time: entry.startTime,
    end_time: entry.endTime,
    meeting_url: isHybrid && entry.mode === 'online' ? textOrNull(entry.meetingUrl) : null,
    location: isHybrid && entry.mode === 'offline' ? textOrNull(entry.location) : null,
  });
  return Object.fromEntries(days.map(day => [weekdayKey(day), toDay(entryOf(week, day))]));
}

/** The first free name of "Math 2", "Math 3" and so on. */
export function nextDuplicateName(name: string, groups: readonly Pick<Group, 'name'>[]) {
  const base = name.replace(/\s+\d+$/, '').trim();
  if (!base) return name;
  const taken = new Set(groups.map(group => group.name.trim()));
  for (let number = 2; number < 1000; number++) {
    if (!taken.has(`${base} ${number}`)) return `${base} ${number}`;
  }
  return `${base} ${+now() % 10_000}`;
}
