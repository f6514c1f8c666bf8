/*
 * A name of only spaces still wins over the email, and trims to nothing: "U".
 */
import { expect, test } from 'vitest';
import { userInitial } from './initial.ts';

test.each([
  ['', '  mona@example.com', 'M'],
  ['   ', 'mona@example.com', 'U'],
  ['أحمد', null, 'أ'],
  [null, null, 'U'],
])('the initial of %o %o', (name, email, initial) => {
  expect(userInitial(name, email)).toBe(initial);
});
