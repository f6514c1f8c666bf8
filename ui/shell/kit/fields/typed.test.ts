import { expect, test } from 'vitest';
import { parseNumber, parseTime, stepTime } from './typed.ts';

test.each([
  ['1,250.5', 1250.5],
  ['1,250', 1250],
  ['12,5', 12.5],
  ['0,125', 0.125],
  ['١٬٢٥٠٫٥', 1250.5],
  ['-3.', -3],
  ['-', null],
  ['.', null],
  ['1.2.3', undefined],
  ['1e3', undefined],
])('%s is the number %s', (text, number) => expect(parseNumber(text)).toBe(number));

test.each([
  ['9', '09:00'],
  ['16', '16:00'],
  ['930', '09:30'],
  ['١٦٣٠', '16:30'],
  ['16.30', '16:30'],
  ['4:30 م', '16:30'],
  ['12am', '00:00'],
  ['12 pm', '12:00'],
  ['24:00', null],
  ['9:60', null],
  ['', null],
])('%s is the time %s', (text, time) => expect(parseTime(text)).toBe(time));

test('times step to whole quarters, round the clock', () => {
  expect([stepTime('16:05', 1), stepTime('16:05', -1), stepTime('00:00', -1)]).toEqual([
    '16:15',
    '16:00',
    '23:45',
  ]);
});
