import { expect, test } from 'vitest';
import { isPlaceholderEmail, meantDomain } from './email.ts';

test.each([
  ['mona@gmial.com', 'gmail.com'],
  ['mona@gmil.com', 'gmail.com'],
  ['mona@gmaill.com', 'gmail.com'],
  ['mona@gmail.con', 'gmail.com'],
  ['Mona@Gmail.co ', 'gmail.com'],
  ['mona@yaho.com', 'yahoo.com'],
  ['mona@hotmali.com', 'hotmail.com'],
  ['mona@outlok.com', 'outlook.com'],
  ['mona@iclould.com', 'icloud.com'],
])('nobody reads mail to %s, which was meant for %s', (address, domain) => {
  expect(meantDomain(address)).toBe(domain);
  expect(isPlaceholderEmail(address)).toBe(true);
});

test.each(
  'gmail.com yahoo.com icloud.com mail.com email.com ymail.com yahoo.fr hotmail.co.uk live.com centre.com'.split(
    ' ',
  ),
)('mail to %s arrives', domain => {
  expect(isPlaceholderEmail(`mona@${domain}`)).toBe(false);
});
