import { expect, test } from 'vitest';
import { addDays, today } from './day.ts';
import { isSecondSeat } from './second-seat.ts';

/** A term by its first and last day, counted from today. */
const group = (id: string, term?: [first: number, last: number]) => ({
  id,
  subjectId: 'physics',
  semester: term && { startDate: addDays(today(), term[0]), endDate: addDays(today(), term[1]) },
});

test.each([
  ['the same term', [-30, 60], [-30, 60], true],
  ['the same term, which is long over', [-90, -30], [-90, -30], true],
  ['a term that ends tomorrow', [-30, 60], [-90, 1], true],
  ['a term that ends today', [-30, 60], [-90, 0], false],
  ['the running term, before the next', [1, 90], [-90, 0], false],
  ['the running term, which ends on the first day of the next', [5, 90], [-90, 5], false],
  ['the running term, which goes on into the next', [5, 90], [-90, 6], true],
  ['the next term, before the running one ends', [-90, 5], [4, 90], true],
  ['the next term, which begins on the last day of the running one', [-90, 5], [5, 90], false],
  ['no term', [-30, 60], undefined, true],
  ['a running term, for a group without one', undefined, [-30, 60], true],
  ['a term that is over, for a group without one', undefined, [-90, -1], false],
] as const)('a seat in %s', (_, term, other, counts) => {
  expect(isSecondSeat(group('a', term && [...term]), group('b', other && [...other]))).toBe(counts);
});

test('only a seat in another group of the same subject is a second one', () => {
  const none = { subjectId: null };
  expect(isSecondSeat(group('a'), group('a'))).toBe(false);
  expect(isSecondSeat(group('a'), { ...group('b'), subjectId: 'algebra' })).toBe(false);
  expect(isSecondSeat({ ...group('a'), ...none }, { ...group('b'), ...none })).toBe(false);
});
