import { expect, test } from 'vitest';
import { afternoonOf, parseNumber, parseTime, readNumber, stepTime } from './typed.ts';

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
  ['2:15 PM', '14:15'],
  ['2:15 مساءً', '14:15'],
  ['٢:١٥ مساءا', '14:15'],
  ['9:30 صباحًا', '09:30'],
  ['4:30\u202fp.m.', '16:30'],
  ['16:30 م', null],
  ['بعد العصر', null],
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

test.each([
  ['05:00', '', '17:00'],
  ['07:00', '05:00', '19:00'],
  ['07:00', '17:00', '19:00'],
  ['09:00', '07:00', undefined],
  ['12:00', '17:00', undefined],
])('a lesson that ends at %s and began at %j most likely ends at %s', (time, start, afternoon) => {
  expect(afternoonOf(time, start)).toBe(afternoon);
});

const LEAD = { held: true, min: 15, max: 240 };
const MARKS = { held: true, min: 1, empty: 1 };
test.each([
  ['٢٠٠', { min: 1, max: 200 }, 200],
  ['201', { min: 1, max: 200 }, 'between'],
  ['0', { min: 1 }, 'at_least'],
  ['-', {}, 'unfinished'],
  ['2.5', {}, 'whole'],
  ['٢٫٥', { decimals: 2 }, 2.5],
  ['2.555', { decimals: 2 }, 'decimals'],
  ['', { min: 1 }, null],
  ['5', LEAD, 15],
  ['', LEAD, null],
  ['-', LEAD, 'unfinished'],
  ['12.7', MARKS, 12],
  ['', MARKS, 1],
  ['0', { ...LEAD, empty: 30 }, 30],
])('%j in a field with %j means %j', (text, rules, meaning) => {
  const reading = readNumber(text, rules);
  expect('value' in reading ? reading.value : reading.refusal.key.split('.').pop()).toBe(meaning);
});
