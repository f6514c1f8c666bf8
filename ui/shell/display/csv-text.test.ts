/*
 * Checks how `toCsv` quotes and guards a single cell.
 */
import { expect, test } from 'vitest';
import { toCsv } from './csv-text.ts';

test.each([
  ['أحمد, "الصغير"', '"أحمد, ""الصغير"""'],
  ['two\nlines', '"two\nlines"'],
  ['=SUM(A1,A2)', `"'=SUM(A1,A2)"`],
  ['@cmd', "'@cmd"],
  ['-1+2', "'-1+2"],
  ['-12.50', '-12.50'],
  [-3, '-3'],
  [null, ''],
  [new Date(2026, 5, 3, 9, 5), '2026-06-03 09:05'],
])('the cell %j is one harmless field', (cell, field) => {
  // Quoting covers both separators whichever is in use, so one expected field serves for the two.
  for (const separator of [',', ';']) {
    expect(toCsv([['title'], [cell, 0]], separator)).toBe(`\uFEFFtitle\r\n${field}${separator}0\r\n`);
  }
});
