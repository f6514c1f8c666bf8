import { expect, test } from 'vitest';
import {
  digitsOnly,
  findCountry,
  formatPhoneInternational,
  isNoEgyptianMobile,
  isValidOptionalPhone,
  isValidPhone,
  nationalDisplay,
  normalizePhone,
  searchCountries,
} from './phone.ts';

test.each([
  ['EG', '+201005550142', '10 05550142'],
  ['EG', '00201005550142', '1005550142'],
  ['EG', '201005550142', '1005550142'],
  ['EG', '01005550142', '010 05550142'],
  ['SA', '+966501234567', '50 123 4567'],
  ['EG', '+12125550142', '+1 212 555 0142'], // phone fields don't offer this country
  ['EG', '', ''],
  ['EG', 'سارة ', 'سارة '],
])('beside the button of %s, %j shows as %j', (country, value, shown) => {
  expect(nationalDisplay(value, findCountry(country))).toBe(shown);
});

test.each([
  ['+21', ['MA', 'DZ', 'TN', 'LY']],
  [' eg ', ['EG']],
  ['مصر', ['EG']],
  ['atlantis', []],
])('the search %j finds %j', (search, codes) => {
  expect(searchCountries(search).map(country => country.code)).toEqual(codes);
});

test('a phone may be missing only where it is optional, and a wrong one is left as it is', () => {
  expect([isValidPhone(' '), isValidOptionalPhone(' '), isValidOptionalPhone('123')]).toEqual([
    false,
    true,
    false,
  ]);
  expect(formatPhoneInternational('01005550142')).toBe('+20 10 05550142');
  expect(formatPhoneInternational(' ask mother ')).toBe('ask mother');
  expect(digitsOnly('+٢٠ 10-x')).toBe('2010');
});

test.each([
  ['01001234567', '+201001234567'],
  [' +20 100 123 4567 ', '+201001234567'],
  ['0020-100-123-4567', '+201001234567'],
  ['٠١٠٠١٢٣٤٥٦٧', '+201001234567'],
  ['+966 50 123 4567', '+966501234567'],
  ['966501234567', '+966501234567'], // Excel drops the +
  ['96650123456', null],
  ['0100123456', null], // a digit short
  ['010012345678', null], // one too many
  ['not known', null],
  ['  ', null],
  [null, null],
])('%j is compared as %j', (typed, comparable) => {
  expect(normalizePhone(typed)).toBe(comparable);
});

test.each(['0501234567', '050 123 4567', '541234567', '33123456', '٠٢٢٣٤٥٦٧٨٩', '0133123456'])(
  '%s is no Egyptian mobile',
  typed => expect(isNoEgyptianMobile(typed)).toBe(true),
);

test.each(['01012345678', '01512345678', '1512345678', '201012345678', '00201512345678'])(
  'while the mobile %s is typed, nothing else is made of it',
  typed => {
    const beginnings = Array.from(typed, (_, i) => typed.slice(0, i + 1));
    expect(beginnings.filter(isNoEgyptianMobile)).toEqual([]);
  },
);
