import { expect, test } from 'vitest';
import { type GroupState, groupState, hasSeat, isRunning } from './group-state.ts';

const stored = {
  status: 'active' as 'active' | 'inactive',
  archivedAt: null as Date | null,
  archivedForVerticalSwitchAt: null as Date | null,
  capacity: 2,
  occupancyCount: 1,
};

test.each<[GroupState, Partial<typeof stored>]>([
  ['open', {}],
  ['open', { capacity: 0, occupancyCount: 9 }],
  ['full', { occupancyCount: 2 }],
  ['full', { status: 'inactive', occupancyCount: 2 }],
  ['archived', { status: 'inactive', occupancyCount: 2, archivedAt: new Date() }],
  ['archived', { status: 'inactive' }],
  ['parked', { archivedForVerticalSwitchAt: new Date() }],
])('a group is %s with %j', (state, values) => {
  const group = { ...stored, ...values };
  expect(groupState(group)).toBe(state);
  expect(isRunning(group)).toBe(state === 'open' || state === 'full');
});

test('a seat is free below the capacity, and always without one', () => {
  expect([hasSeat(2, 1), hasSeat(2, 2), hasSeat(0, 9)]).toEqual([true, false, true]);
});
