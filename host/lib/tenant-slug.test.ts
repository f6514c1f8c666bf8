import { expect, test } from 'vitest';
import { validateTenantSlug } from './tenant-slug.ts';

test.each([
  ['SLUG_REQUIRED', ['', ' \t', 123, null]],
  ['SLUG_TOO_SHORT', ['ab', ' a ']],
  ['SLUG_TOO_LONG', ['a'.repeat(51)]],
  ['SLUG_INVALID_CHARS', ['-a--b', 'abc-', 'a_b', 'a b', 'مركز']],
  ['SLUG_DOUBLE_HYPHEN', ['a--b']],
  ['SLUG_RESERVED', ['Booking', 'booking-codes', 'www']],
])('%s', (code, inputs) => {
  expect(inputs.map(validateTenantSlug)).toEqual(inputs.map(() => ({ ok: false, code })));
});

test.each(['123', 'a-b', 'booking2', 'a'.repeat(50)])('%s is a slug, however it is typed', value => {
  expect(validateTenantSlug(` ${value.toUpperCase()}\n`)).toEqual({ ok: true, value });
});
