import { expect, test } from 'vitest';
import type { CalendarGroup } from '../../../common/occurrences.ts';
import type { LessonScheduleOverride as Override } from '../../../db/schema/index.ts';
import { expandLessonOccurrences, teacherColorClass } from './lesson-events.ts';

const GROUP: CalendarGroup = {
  id: 'g',
  name: 'Physics',
  scheduleJson: { days: ['Saturday', 'Tuesday'], start_time: '16:00', end_time: '17:30', location: null },
};

/** The week from Saturday, 7 March. */
const week = (group: object, overrides: Partial<Override>[] = []) =>
  expandLessonOccurrences('2026-03-07', '2026-03-13', [{ ...GROUP, ...group }], overrides as Override[]).map(
    ({ start, end, occurrence }) => `${start.slice(8, 16)}-${end.slice(8, 16)} ${occurrence.status}`,
  );

const SATURDAY = '07T16:00-07T17:30 scheduled';
const TUESDAY = '10T16:00-10T17:30 scheduled';
const LEFT = '10T16:00-10T17:30 rescheduled';

test.each([
  ['as scheduled', {}, [SATURDAY, TUESDAY]],
  ['from the first day of its semester', { semester: { startDate: '2026-03-10', endDate: null } }, [TUESDAY]],
  ['until the last', { semester: { startDate: null, endDate: '2026-03-07' } }, [SATURDAY]],
  [
    "at a day's own time",
    { hybridDaySettings: { tuesday: { start_time: '15:00' } } },
    [SATURDAY, '10T15:00-10T17:30 scheduled'],
  ],
  ['never without times', { scheduleJson: { days: ['Saturday'] } }, []],
])('a group meets %s', (_, group, expected) => {
  expect(week(group)).toEqual(expected);
});

const move = (newDate: string, newStartTime: string) =>
  ({ action: 'rescheduled', newDate, newStartTime }) as const;

test.each<[string, Partial<Override>, string[]]>([
  ['cancelled', { action: 'cancelled' }, ['10T16:00-10T17:30 cancelled']],
  ['with a link of its own', { action: 'meta' }, [TUESDAY]],
  [
    'cancelled at a time that the schedule no longer has',
    { action: 'cancelled', originalStartTime: '15:00' },
    [TUESDAY],
  ],
  [
    'moved ahead of its usual end',
    move('2026-03-11', '15:00'),
    [LEFT, '11T15:00-11T17:30 rescheduled_target'],
  ],
  ['moved past its usual end', move('2026-03-11', '19:00'), [LEFT, '11T19:00-11T20:30 rescheduled_target']],
  ['moved to run past midnight', move('2026-03-11', '23:00'), [LEFT, '11T23:00-12T00:30 rescheduled_target']],
  ['moved out of the week', move('2026-03-14', '15:00'), [LEFT]],
  [
    'moved in from the next',
    { ...move('2026-03-12', '16:00'), originalDate: '2026-03-17' },
    [TUESDAY, '12T16:00-12T17:30 rescheduled_target'],
  ],
  [
    'moved before its group got other hours',
    { ...move('2026-03-12', '16:00'), originalStartTime: '15:00' },
    [LEFT, '12T16:00-12T17:30 rescheduled_target'],
  ],
  [
    'moved before its group got another weekday',
    { ...move('2026-03-12', '16:00'), originalDate: '2026-03-11' },
    [TUESDAY, '12T16:00-12T17:30 rescheduled_target'],
  ],
  [
    'moved once to what its group has every week since',
    { ...move('2026-03-10', '16:00'), originalDate: '2026-03-11' },
    [TUESDAY],
  ],
  [
    'moved beside the weekly one',
    { ...move('2026-03-10', '16:00'), originalDate: '2026-03-14' },
    [TUESDAY, '10T16:00-10T17:30 rescheduled_target'],
  ],
])('a lesson %s', (_, override, expected) => {
  const tuesday = { groupId: 'g', originalDate: '2026-03-10', originalStartTime: '16:00' };
  expect(week({}, [{ ...tuesday, ...override }])).toEqual([SATURDAY, ...expected]);
});

test('a range that names no day has no lessons', () => {
  expect(expandLessonOccurrences('2026-02-30', '2026-03-13', [GROUP], [])).toEqual([]);
});

test('a teacher keeps one colour', () => {
  const tones = ['abc', 'a', null].map(id => teacherColorClass(id).replace('lesson-event--teacher-', ''));
  expect(tones).toEqual(['0', '1', 'default']);
});
