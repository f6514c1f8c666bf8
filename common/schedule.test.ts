import { expect, test } from 'vitest';
import { lessonOn, type ScheduledGroup, weeklyLessons } from './schedule.ts';

const group = {
  deliveryMode: 'hybrid',
  meetingUrl: 'https://meet.test/group',
  scheduleJson: {
    days: ['tuesday', 'Sunday', 'Someday', 'Tuesday'],
    start_time: '16:00',
    end_time: '18:00',
    location: 'Room 1',
  },
  hybridDaySettings: { Tuesday: { mode: 'online', start_time: '17:00', end_time: '', meeting_url: null } },
} as unknown as ScheduledGroup;

test("a day's own settings count where it has them, and its mode only in a hybrid group", () => {
  expect(weeklyLessons(group)).toMatchObject([
    {
      weekday: 'Tuesday',
      startTime: '17:00',
      endTime: '18:00',
      deliveryMode: 'online',
      location: null,
      meetingUrl: group.meetingUrl,
    },
    { weekday: 'Sunday', startTime: '16:00', deliveryMode: 'hybrid', location: 'Room 1' },
  ]);
  const inPerson = { ...group, deliveryMode: 'offline' as const };
  expect(lessonOn(inPerson, '2026-10-13')).toMatchObject({ startTime: '17:00', deliveryMode: 'offline' });
  expect(lessonOn(inPerson, '2026-10-14')).toBeNull();
});

test.each([null, {}, { days: 'Sunday' }, { days: ['Sunday'], start_time: '16:00' }])(
  'the schedule %j has no lessons',
  scheduleJson => expect(weeklyLessons({ scheduleJson } as ScheduledGroup)).toEqual([]),
);
