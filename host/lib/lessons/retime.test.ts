import { expect, test } from 'vitest';
import { addDays, today } from '../../../common/day.ts';
import { findOccurrences, scheduledSlot } from '../../../common/occurrences.ts';
import { WEEKDAYS, weekdayKey, weekdayOf } from '../../../common/schedule.ts';
import { createRandom } from '../../../local/sample/random.ts';
import { startCentre } from '../../../tests/support/centre.ts';

const STEPS = 150;

const { api, make } = await startCentre();
const { lessons } = api;

const FROM = addDays(today(), -4);
const DAYS = Array.from({ length: 9 }, (_, i) => addDays(FROM, i));
const HOURS = ['10:00', '14:00', '18:00'];

const schedule = (start_time: string, days = WEEKDAYS) => ({
  scheduleJson: { days, start_time, end_time: '21:00', location: null },
});

/** What the calendar shows of the group, each lesson as `2026-03-20 14:00 scheduled`. */
async function look(groupId: string) {
  const [groups, changes] = await Promise.all([api.groups.listAll(), lessons.listOverrides({ groupId })]);
  const group = groups.filter(({ id }) => id === groupId);
  return findOccurrences(FROM, addDays(FROM, 30), group, changes).filter(
    occurrence => scheduledSlot(occurrence).originalDate <= (DAYS.at(-1) ?? ''),
  );
}

test('changes of lessons stay until they are undone, whatever hours and days the group gets', {
  timeout: 300_000,
}, async () => {
  const random = createRandom('retiming');
  const { id: groupId } = await make.group({ ...schedule('14:00'), deliveryMode: 'online' });
  /** Keyed by the lesson's original day: cancelled, or its new time. */
  const changed = new Map<string, string>();
  const linked = new Set<string>();
  let hours = new Map(WEEKDAYS.map(day => [day, '14:00']));

  async function changeHours() {
    const [usual, other] = [random.pick(HOURS), random.pick(HOURS)];
    const days = random.shuffle(WEEKDAYS).slice(random.int(0, 3));
    const [ownHours] = days;
    hours = new Map(days.map(day => [day, day === ownHours ? other : usual]));
    const hybridDaySettings = ownHours && { [weekdayKey(ownHours)]: { start_time: other } };
    await api.groups.update(groupId, { ...schedule(usual, days), hybridDaySettings });
  }

  async function changeLesson() {
    const { status, override, ...lesson } = random.pick(await look(groupId));
    const slot = { ...scheduledSlot({ status, override, ...lesson }), notify: false };
    const day = slot.originalDate;
    if (status !== 'scheduled') {
      await lessons.revertOverride(override?.id ?? '');
      changed.delete(day);
    } else if (random.chance(0.2)) {
      await lessons.setMeetingOverride({ ...slot, meetingUrlOverride: `https://meet.example/${day}` });
      linked.add(day);
    } else if (random.chance(0.5)) {
      await lessons.cancel(slot);
      changed.set(day, 'cancelled');
    } else {
      const [newDate, newStartTime] = [addDays(day, random.int(1, 5)), random.pick(['09:00', '20:00'])];
      await lessons.reschedule({ ...slot, newDate, newStartTime });
      changed.set(day, `${newDate} ${newStartTime}`);
    }
  }

  const reckon = () =>
    DAYS.flatMap(day => {
      const change = changed.get(day);
      const target = change && change !== 'cancelled' ? change : undefined;
      const time = hours.get(weekdayOf(day));
      const link = linked.has(day) ? ' linked' : '';
      const status = target ? 'rescheduled' : (change ?? 'scheduled');
      return [time && `${day} ${time} ${status}${link}`, target && `${target} rescheduled_target${link}`];
    })
      .filter(lesson => !!lesson)
      .sort();

  const story: string[] = [];
  while (story.length < STEPS) {
    const act = random.pick([changeHours, changeLesson, changeLesson]);
    await act();
    const shown = (await look(groupId)).map(
      ({ originalDate, originalStartTime, status, meetingUrl }) =>
        `${originalDate} ${originalStartTime} ${status}${meetingUrl ? ' linked' : ''}`,
    );
    story.push(`${act.name}: ${[...hours]} ${[...changed]}`);
    expect(shown.sort(), story.slice(-4).join('\n')).toEqual(reckon());
  }
});

test('overrides that earlier versions left at the new hours are replaced by the present ones', async () => {
  const { id: groupId } = await make.group({ ...schedule('14:00'), deliveryMode: 'online' });
  const [held = '', madeUp = ''] = [addDays(today(), 2), addDays(today(), -2)];
  const lesson = { groupId, originalStartTime: '14:00', notify: false };
  await make.earlier.overrideOfFormerHours({ groupId, originalDate: held, action: 'meta' });
  await make.earlier.overrideOfFormerHours({ groupId, originalDate: madeUp });
  await lessons.cancel({ ...lesson, originalDate: held });
  const move = { newDate: addDays(today(), 1), newStartTime: '20:00' };
  await lessons.reschedule({ ...lesson, ...move, originalDate: madeUp });

  await api.groups.update(groupId, schedule('09:00'));
  expect(await lessons.listOverrides({ groupId })).toMatchObject([
    { originalDate: held, originalStartTime: '09:00', action: 'cancelled' },
    { originalDate: madeUp, originalStartTime: '09:00', ...move },
  ]);
});

test('a lesson stays cancelled if two desks change the group’s hours at the same time', async () => {
  const { id: groupId } = await make.group(schedule('14:00'));
  const originalDate = addDays(today(), 2);
  await lessons.cancel({ groupId, originalDate, originalStartTime: '14:00', notify: false });
  for (let round = 0; round < 5; round++) {
    await Promise.all(HOURS.map(time => api.groups.update(groupId, schedule(time))));
    const shown = (await look(groupId)).find(lesson => lesson.originalDate === originalDate);
    expect(shown?.status).toBe('cancelled');
  }
});
