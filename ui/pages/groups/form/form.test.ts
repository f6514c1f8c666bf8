import { describe, expect, test } from 'vitest';
import { addDays, today } from '../../../../common/day.ts';
import type { ScheduledGroup } from '../../../../common/schedule.ts';
import type { Group, Weekday } from '../../../../db/schema/index.ts';
import type { GroupWithRelations } from '../../../../host/handlers/groups.ts';
import { recordAndChanges } from '../../../shell/data/changes.ts';
import { listTraits } from '../../../shell/display/format.ts';
import { detectScheduleConflicts, findOnZoom, type Scheduled, validateBasics } from './checks.ts';
import { minutesUntilNextLesson, withLink } from './meeting.ts';
import { tellUpdated } from './outcome.ts';
import { type GroupValues, nextDuplicateName, RECORD_PARTS, toRecord, valuesOf } from './values.ts';
import { editDay, onlineDays, toggleDay } from './week.ts';

const meets = (days: Weekday[], start_time: string, end_time: string, location = 'Room 1') => ({
  scheduleJson: { days, start_time, end_time, location },
});
const stored = { name: 'Math', semesterId: 'autumn', subjectId: 'math', teacherId: 'hala' };
const faultOf = (...group: Parameters<typeof validateBasics>) =>
  Object.values(validateBasics(...group)).find(Boolean);
const opened = (group: Partial<Group> = {}) =>
  valuesOf({ ...stored, ...meets(['Sunday', 'Tuesday'], '10:00', '12:00'), ...group });

describe('the week', () => {
  test('editing one day of a group that has no entries leaves the other where it was', () => {
    const { hybridDaySettings } = toRecord(editDay(opened(), 'Sunday', { startTime: '08:00' }));
    expect(hybridDaySettings).toMatchObject({
      sunday: { start_time: '08:00' },
      tuesday: { start_time: '10:00' },
    });
  });

  test('a day without times of its own keeps those that it was shown with', () => {
    const hybridDaySettings = { tuesday: { ...sunday, start_time: '16:00', end_time: '18:00' } };
    expect(toRecord(opened({ hybridDaySettings }))).toMatchObject({
      scheduleJson: { start_time: '10:00', end_time: '18:00' },
      hybridDaySettings: { sunday: { start_time: '10:00', end_time: '12:00' } },
    });
  });

  test("the group's times span its days, and no day that was removed", () => {
    const week = editDay(opened(), 'Tuesday', { startTime: '16:00', endTime: '18:00' });
    expect(toRecord(week).scheduleJson).toMatchObject({ start_time: '10:00', end_time: '18:00' });
    expect(toRecord(toggleDay(week, 'Sunday')).scheduleJson).toMatchObject({
      days: ['Tuesday'],
      start_time: '16:00',
    });
  });

  test('a day that is taken out and put back keeps its own times, and a new one has those of the first', () => {
    let week = editDay(opened(), 'Tuesday', { startTime: '18:00', endTime: '20:00' });
    for (const day of ['Tuesday', 'Friday', 'Tuesday'] as const) week = toggleDay(week, day);
    expect(toRecord(week).hybridDaySettings).toMatchObject({
      sunday: { start_time: '10:00' },
      tuesday: { start_time: '18:00', end_time: '20:00' },
      friday: { start_time: '10:00', end_time: '12:00' },
    });
  });

  test("a day may not end before it starts, though the group's span is in order", () => {
    expect(faultOf(toRecord(opened()))).toBeUndefined();
    const week = editDay(opened(), 'Tuesday', { startTime: '18:00', endTime: '16:00' });
    expect(faultOf(toRecord(week))).toBe('groups.validation.end_after_start');
  });

  test.each([
    ['hybrid', 'https://day', 'Lab', 'https://group', 'Room 1'],
    ['online', null, null, 'https://group', null],
    ['offline', null, null, null, 'Room 1'],
  ] as const)(
    'a group saved as %s keeps only the links and rooms that its form shows',
    (deliveryMode, ...kept) => {
      let week = opened({ deliveryMode: 'hybrid', meetingUrl: ' https://group ' });
      week = editDay(week, 'Sunday', { mode: 'online', meetingUrl: 'https://day' });
      week = editDay(week, 'Tuesday', { location: 'Lab' });
      const { hybridDaySettings: days, meetingUrl, scheduleJson } = toRecord({ ...week, deliveryMode });
      expect([days.sunday?.meeting_url, days.tuesday?.location, meetingUrl, scheduleJson.location]).toEqual(
        kept,
      );
    },
  );
});

const SCHEDULE = { scheduleJson: expect.anything(), hybridDaySettings: expect.anything() };

test.each<[string, Partial<GroupValues>, object]>([
  ['name', { name: 'Maths ' }, { name: 'Maths' }],
  ['room', { location: 'Lab' }, SCHEDULE],
  [
    'way of meeting',
    { deliveryMode: 'online' },
    {
      ...SCHEDULE,
      deliveryMode: 'online',
      meetingProvider: 'zoom',
      meetingUrl: 'https://group',
      meetingId: null,
      meetingPassword: null,
      leadTimeOverrideMinutes: null,
    },
  ],
])('a changed %s is sent with what belongs to it, and nothing else', (_, edit, sent) => {
  const shown = opened({ deliveryMode: 'hybrid', meetingProvider: 'zoom', meetingUrl: 'https://group' });
  const sending = { record: toRecord, together: RECORD_PARTS };
  expect(recordAndChanges([shown], { ...shown, ...edit }, sending)[1]).toEqual(sent);
});

test('a change that may have been stored, though its save failed, can be taken back', () => {
  const shown = { price: 50, sku: 'PHY' };
  expect(recordAndChanges([shown, { ...shown, price: 65 }], shown, {})[1]).toEqual({ price: 50 });
});

/** In days from today. */
function term(start: number, end: number) {
  const [startDate, endDate] = [addDays(today(), start), addDays(today(), end)];
  return { id: startDate, name: startDate, startDate, endDate };
}
const autumn = term(-60, 60);
const sunday = { mode: 'offline', meeting_url: null, location: null } as const;

test.each<[string, Partial<GroupWithRelations>, string[]]>([
  ['the same teacher and room', {}, ['teacher', 'location']],
  ['a lesson that begins as the other ends', meets(['Sunday'], '12:00', '14:00'), []],
  ['another day', meets(['Monday'], '11:00', '13:00'), []],
  ['another teacher in that room', { teacherId: 'amr' }, ['location']],
  [
    'an online day',
    { deliveryMode: 'hybrid', hybridDaySettings: { sunday: { ...sunday, mode: 'online' } } },
    ['teacher'],
  ],
  ["the day's own room", { hybridDaySettings: { sunday: { ...sunday, location: 'Lab' } } }, ['teacher']],
  ["the day's own times", { hybridDaySettings: { sunday: { ...sunday, start_time: '12:30' } } }, []],
  ['a later semester', { semester: term(61, 90) }, []],
  ['a semester that shares one day', { semester: term(60, 90) }, ['teacher', 'location']],
  ['a semester that ended yesterday', { semester: term(-90, -1) }, []],
  ['the same room of another branch', { branchId: 'dokki' }, ['teacher']],
  ['a semester without dates', { semester: null }, ['teacher', 'location']],
])('conflicts with %s', (_, change, kinds) => {
  const other = {
    ...stored,
    ...meets(['Sunday'], '11:00', '13:00', ' room 1 '),
    deliveryMode: 'offline' as const,
    hybridDaySettings: null,
    meetingUrl: null,
    semester: autumn,
    ...change,
  };
  expect(conflictsOf({}, [other])).toEqual(kinds);
});

test('the other group comes with its branch if the teacher is taken, and with its teacher if the room is', () => {
  const other = { ...toRecord(opened()), branch: { name: 'Dokki' }, teacher: { name: 'Hala' } };
  const names = detectScheduleConflicts(toRecord(opened()), [other]).map(({ name }) => name);
  expect(names).toEqual(['Dokki', 'Hala'].map(beside => listTraits('Math', beside)));
});

const conflictsOf = (
  edit: Partial<GroupValues>,
  others: Parameters<typeof detectScheduleConflicts>[1],
  before?: Scheduled,
) => {
  const group = { ...toRecord({ ...opened(), ...edit }), branchId: 'maadi', semester: autumn };
  return detectScheduleConflicts(group, others, before).map(({ over }) => over);
};

test.each<[string, Partial<GroupValues>, string[]]>([
  ['another name', { name: 'Maths' }, []],
  ["another day's hour", editDay(opened(), 'Tuesday', { startTime: '09:00' }), []],
  ["the clashing day's hour", editDay(opened(), 'Sunday', { startTime: '09:00' }), ['teacher']],
  ['another room', { location: 'Lab' }, ['location']],
])('of a group that clashes already, an edit to %s is refused for %j', (_, edit, kinds) => {
  const other = { ...toRecord(opened({ ...meets(['Sunday'], '11:00', '13:00', 'Lab') })), semester: autumn };
  const before = { ...toRecord(opened()), semester: autumn };
  expect(conflictsOf({}, [other])).toEqual(['teacher']);
  expect(conflictsOf(edit, [other], before)).toEqual(kinds);
});

test.each([
  ['القاعة الكبيرة', 'القاعه الكبيره', true],
  ['القاعة 1', 'قاعة (1)', true],
  ['قاعة-١', 'قاعة 1', true],
  ['1-2', '12', false],
  ['-', '-', false],
])('the room %s and the room %s are one: %s', (location, theirs, isOne) => {
  const other = { ...toRecord(opened(meets(['Sunday'], '11:00', '13:00', theirs))), semester: autumn };
  expect(conflictsOf({ location }, [other]).includes('location')).toBe(isOne);
});

test('an online group needs a link, unless Zoom gives a new one its meeting', () => {
  const group = toRecord(opened({ deliveryMode: 'online', meetingProvider: 'zoom' }));
  const refusal = 'groups.validation.meeting_url_required';
  expect(faultOf(group)).toBe(refusal);
  expect(faultOf(group, true)).toBeUndefined();
  expect(faultOf({ ...group, meetingId: '5' }, true)).toBe(refusal);
  expect(faultOf({ ...group, meetingProvider: 'teams' }, true)).toBe(refusal);
});

const online = { deliveryMode: 'online' as const };
const onZoom = { ...online, meetingUrl: 'https://us02web.zoom.us/j/1' };
const inPerson = { deliveryMode: 'hybrid' as const, hybridDaySettings: { sunday } };

test.each<[string, Partial<GroupValues>, Partial<Group>, boolean]>([
  ['at the same time', online, onZoom, true],
  ['as the other ends', online, { ...onZoom, ...meets(['Sunday'], '12:00', '14:00') }, false],
  ['on the day that the other is in person', online, { ...onZoom, ...inPerson }, false],
  ['while the other is on Meet', online, { ...onZoom, meetingUrl: 'https://meet.google.com/a' }, false],
  ['on a day in person', opened(inPerson), onZoom, false],
  [
    'on a day with a link of its own',
    editDay(opened({ deliveryMode: 'hybrid' }), 'Sunday', { mode: 'online', meetingUrl: 'https://day' }),
    onZoom,
    false,
  ],
])('a meeting that Zoom is to make meets another one: %s', (_, own, their, meeting) => {
  const other = toRecord(opened({ ...meets(['Sunday'], '11:00', '13:00'), ...their }));
  expect(findOnZoom(toRecord({ ...opened(), ...own }), [other])).toBe(meeting ? other : undefined);
});

const hybrid = (mode: 'online' | 'offline') => ({
  ...{ deliveryMode: 'hybrid' as const, occupancyCount: 3 },
  ...{
    ...meets(['Sunday', 'Tuesday'], '10:00', '12:00'),
    hybridDaySettings: { sunday: { ...sunday, mode } },
  },
});

test.each<[string, Parameters<typeof tellUpdated>[0], ScheduledGroup, boolean]>([
  ['a weekday that goes online', hybrid('online'), hybrid('offline'), true],
  ['one that comes back', hybrid('offline'), hybrid('online'), true],
  ['a group that stays as it was', hybrid('online'), hybrid('online'), false],
  ['an empty group', { ...hybrid('online'), occupancyCount: 0 }, hybrid('offline'), false],
  [
    'a group that also gets another hour as it leaves its room',
    { ...hybrid('online'), ...meets(['Sunday', 'Tuesday'], '10:00', '13:00') },
    { ...hybrid('offline'), deliveryMode: 'offline' },
    true,
  ],
  ['a day less', { ...hybrid('online'), ...meets(['Sunday'], '10:00', '12:00') }, hybrid('online'), true],
  [
    'a group that leaves its room',
    hybrid('online'),
    { ...hybrid('offline'), deliveryMode: 'offline' },
    false,
  ],
])('the desk has to tell the families of %s: %#', (_, group, before, isLeft) => {
  const key = 'groups.toast.updated_untold';
  const message = tellUpdated(group, before, text => text);
  expect(typeof message === 'object' && message.key === key).toBe(isLeft);
});

test.each([
  ['Math 3', 'Math 4'],
  ['Grade 10', 'Grade 2'],
])('a copy of %s is named %s', (name, copy) => {
  expect(nextDuplicateName(name, [{ name: 'Math 2 ' }, { name: 'Math 3' }])).toBe(copy);
});

test.each([
  ['', '222'],
  ['111', '222'],
  ['999', '999'],
])('a new Zoom link turns the meeting id "%s" into %s', (meetingId, then) => {
  const before = { meetingUrl: 'https://zoom.us/j/111', meetingId, meetingPassword: '' };
  expect(withLink(before, 'https://us02web.Zoom.us/j/222?pwd=x', before).meetingId).toBe(then);
});

test('the passcode of the meeting before is not kept for another one', () => {
  const stored = { meetingUrl: 'https://zoom.us/j/111', meetingId: '111', meetingPassword: 'old' };
  const another = withLink(stored, 'https://zoom.us/j/222', stored);
  expect(another.meetingPassword).toBe('');
  expect(withLink(another, 'https://zoom.us/j/111?pwd=x', stored).meetingPassword).toBe('old');
  const typed = { ...another, meetingPassword: 'new' };
  expect(withLink(typed, 'https://zoom.us/j/223', stored).meetingPassword).toBe('new');
  const first = { ...stored, meetingUrl: '' };
  expect(withLink(first, 'https://zoom.us/j/222', first).meetingPassword).toBe('old');
});

test.each<[string, Partial<GroupValues>, number | undefined]>([
  ['an online group', { deliveryMode: 'online' }, 60],
  ['one that has begun', { deliveryMode: 'online', days: ['Sunday'], startTime: '09:00' }, 7 * 24 * 60],
  ['one without a time', { deliveryMode: 'online', startTime: '' }, undefined],
  [
    'a hybrid group, whose Sunday is in person',
    editDay(opened({ deliveryMode: 'hybrid' }), 'Tuesday', { mode: 'online', startTime: '18:00' }),
    57 * 60,
  ],
])('at nine on a Sunday, the next online lesson is minutes away: %s', (_, week, minutes) => {
  const lessons = onlineDays({ ...opened(), ...week });
  expect(minutesUntilNextLesson(lessons, new Date(2026, 0, 4, 9))).toBe(minutes);
});
