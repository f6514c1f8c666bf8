import { expect, test } from 'vitest';
import { hashString } from '../../shell/display/text-hash.ts';
import { formatPercent } from './figures.ts';
import { accentIndexFor, initialsOf } from './looks.ts';

test('a key keeps its accent, also when its hash wraps', () => {
  expect(['abc', 'abcdefg'].map(hashString)).toEqual([96354, 3088675940]);
  expect(['abc', 'ab', ''].map(accentIndexFor)).toEqual([0, 3, 0]);
});

test('initials are of the first two words, or of the only one', () => {
  const names = ['  ', null, 'physics', ' Modern  Arabic Literature', 'هبة مصطفى'];
  expect(names.map(initialsOf)).toEqual(['—', '—', 'PH', 'MA', 'هم']);
});

test('percentages round halves upward and have no limit', () => {
  expect([0, 0.125, 29 / 200, 0.756, 1.2].map(formatPercent)).toEqual(['0%', '13%', '15%', '76%', '120%']);
});
