import { expect, test } from 'vitest';
import { addDays, addMonths, parseDay } from './day.ts';

test.each([
  ['2026-10-12', '2026-10-12'],
  ['12/10/2026', '2026-10-12'],
  [' 1-2-2026 ', '2026-02-01'],
  ['12 / 10 / 2026', '2026-10-12'],
  ['١٢/١٠/٢٠٢٦', '2026-10-12'],
  ['29/2/2027', null],
  ['31/1/27', '2027-01-31'],
  ['Jan 5, 2027', '2027-01-05'],
  ['Jan. 5, 2027', '2027-01-05'],
  ['5 January 27', '2027-01-05'],
  ['٠٥ يناير ٢٠٢٧', '2027-01-05'],
  ['5 إبريل 2027', '2027-04-05'],
  ['5/1/202', null],
  ['5 Ramadan 2027', null],
  ['soon', null],
])('%j is read as %j', (text, day) => {
  expect(parseDay(text)).toBe(day);
});

test('days and months are counted over the ends of months and years', () => {
  expect(addDays('2026-12-31', 1)).toBe('2027-01-01');
  expect(addMonths('2026-01-31', 1)).toBe('2026-02-28');
  expect(addMonths('2026-01-15', -1)).toBe('2025-12-15');
});
