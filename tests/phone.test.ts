import { expect, test } from 'vitest';
import { normalizePhone } from '../host/lib/phone.ts';
import { toE164Phone } from '../ui/shell/phone.ts';

test.each([
  ['01001234567', '+201001234567'],
  [' +20 100 123 4567 ', '+201001234567'],
  ['0020-100-123-4567', '+201001234567'],
  ['٠١٠٠١٢٣٤٥٦٧', '+201001234567'],
  ['+966 50 123 4567', '+966501234567'],
  ['0100123456', null], // a digit short
  ['010012345678', null], // one too many
  ['not known', null],
  ['  ', null],
  [null, null],
])('host and screens give %j the same comparable form', (typed, comparable) => {
  expect(normalizePhone(typed)).toBe(comparable);
  expect(toE164Phone(typed)).toBe(comparable);
});
