// `max` has the full numbering data. The smaller sets accept numbers that lack a digit.
import { AsYouType, type CountryCode, parseDigits, parsePhoneNumberFromString } from 'libphonenumber-js/max';
import { searcher } from './search.ts';

/** The country of numbers without a country code. */
export const DEFAULT_PHONE_COUNTRY = 'EG';

/** In the order in which phone fields list them. */
export const PHONE_COUNTRIES = [
  { code: 'EG', dialCode: '+20', en: 'Egypt', ar: 'مصر' },
  { code: 'SA', dialCode: '+966', en: 'Saudi Arabia', ar: 'السعودية' },
  { code: 'AE', dialCode: '+971', en: 'UAE', ar: 'الإمارات' },
  { code: 'KW', dialCode: '+965', en: 'Kuwait', ar: 'الكويت' },
  { code: 'QA', dialCode: '+974', en: 'Qatar', ar: 'قطر' },
  { code: 'BH', dialCode: '+973', en: 'Bahrain', ar: 'البحرين' },
  { code: 'OM', dialCode: '+968', en: 'Oman', ar: 'عُمان' },
  { code: 'JO', dialCode: '+962', en: 'Jordan', ar: 'الأردن' },
  { code: 'LB', dialCode: '+961', en: 'Lebanon', ar: 'لبنان' },
  { code: 'MA', dialCode: '+212', en: 'Morocco', ar: 'المغرب' },
  { code: 'DZ', dialCode: '+213', en: 'Algeria', ar: 'الجزائر' },
  { code: 'TN', dialCode: '+216', en: 'Tunisia', ar: 'تونس' },
  { code: 'IQ', dialCode: '+964', en: 'Iraq', ar: 'العراق' },
  { code: 'YE', dialCode: '+967', en: 'Yemen', ar: 'اليمن' },
  { code: 'SD', dialCode: '+249', en: 'Sudan', ar: 'السودان' },
  { code: 'PS', dialCode: '+970', en: 'Palestine', ar: 'فلسطين' },
  { code: 'SY', dialCode: '+963', en: 'Syria', ar: 'سوريا' },
  { code: 'LY', dialCode: '+218', en: 'Libya', ar: 'ليبيا' },
] as const satisfies readonly { code: CountryCode; dialCode: string; en: string; ar: string }[];

export type PhoneCountry = (typeof PHONE_COUNTRIES)[number];

/** Egypt for a country that isn't listed. */
export const findCountry = (code: string | undefined): PhoneCountry =>
  PHONE_COUNTRIES.find(country => country.code === code) ?? PHONE_COUNTRIES[0];

export function searchCountries(search: string) {
  const holds = searcher(search);
  return PHONE_COUNTRIES.filter(({ code, dialCode, en, ar }) => holds(en, ar, dialCode, code));
}

type Value = string | null | undefined;

export function parsePhone(value: Value, country: CountryCode = DEFAULT_PHONE_COUNTRY) {
  const text = String(value ?? '').trim();
  if (!digitsOnly(text)) return undefined; // sheets have thousands of empty cells, and parsing takes long
  const phone = parsePhoneNumberFromString(text, country);
  return phone?.isValid() ? phone : (parseDialled(text) ?? phone);
}

/** Undefined unless the text is a valid number with a listed country's dial code: +966…, 00966… or, from Excel, 966…. */
export function parseDialled(text: string) {
  const phone = parsePhoneNumberFromString(`+${digitsOnly(text).replace(/^00/, '')}`);
  const isListed = PHONE_COUNTRIES.some(({ dialCode }) => phone?.number.startsWith(dialCode));
  return isListed && phone?.isValid() ? phone : undefined;
}

export const isValidPhone = (value: Value, country?: CountryCode) =>
  parsePhone(value, country)?.isValid() ?? false;

/** Null for 01000000000 and its like, which are typed to fill the field. */
export const unlessPlaceholder = (phone: Value) =>
  /(\d)\1{6}$/.test(digitsOnly(phone ?? '')) ? null : phone || null;

/** Valid, and nobody made it up. */
export const isRealPhone = (phone: Value): phone is string => isValidPhone(unlessPlaceholder(phone));

export const isValidOptionalPhone = (value: Value, country?: CountryCode) =>
  !value?.trim() || isValidPhone(value, country);

export interface Phones {
  phone?: string | null;
  parentPhone?: string | null;
}

/** What a student's record lacks of these phones. A stored parent's phone stays: the new one can be the other parent's. */
export function missingPhones(student: Phones, phones: Phones): Phones {
  const isMissing = (field: keyof Phones) =>
    !unlessPlaceholder(student[field]) && unlessPlaceholder(phones[field]);
  return {
    ...(isMissing('phone') && { phone: phones.phone }),
    ...(isMissing('parentPhone') && { parentPhone: phones.parentPhone }),
  };
}

/** Without made-up ones, as they are compared. */
export const numbersOf = ({ phone, parentPhone }: Phones) =>
  [phone, parentPhone]
    .map(typed => normalizePhone(unlessPlaceholder(typed)))
    .filter(number => number !== null);

/** In the form in which phone numbers are compared (E.164); null for an invalid one. */
export function normalizePhone(value: Value, country?: CountryCode) {
  const phone = parsePhone(value, country);
  return phone?.isValid() ? phone.number : null;
}

export function formatPhoneInternational(value: Value, country?: CountryCode) {
  const phone = parsePhone(value, country);
  return phone?.isValid() ? phone.formatInternational() : (value?.trim() ?? '');
}

/**
 * Whether digits that are typed under Egypt are a landline, or from abroad. Never for those that also begin a mobile, as
 * 015… and 20 10….
 */
export const isNoEgyptianMobile = (typed: string) => /^0?(13|2[1-9]|[3-9]\d?)\d{7}$/.test(digitsOnly(typed));

/** Turns Arabic and Persian digits into 0 to 9. */
export const digitsOnly = (text: string) => parseDigits(text);

/** Grouped and without the dial code, which the phone field shows beside it. A text without digits stays as it is. */
export function nationalDisplay(value: string, { code, dialCode }: PhoneCountry) {
  if (!digitsOnly(value)) return value;
  const text = value.trim();
  const format = (digits: string) => new AsYouType(code).input(digits);
  if (text.startsWith('+')) return withoutPrefix(format(text), [dialCode]).trim();
  const dialDigits = dialCode.slice(1);
  return format(withoutPrefix(text, [`00${dialDigits}`, dialDigits]));
}

function withoutPrefix(text: string, prefixes: string[]) {
  const prefix = prefixes.find(each => text.startsWith(each)) ?? '';
  return text.slice(prefix.length);
}
