// The full numbering data: with the smaller sets a number that lacks a digit can pass.
import { type CountryCode, parsePhoneNumberFromString } from 'libphonenumber-js/max';

/** A number written without a country code is read as one of this country. */
export const DEFAULT_REGION = 'EG';

/**
 * The one form in which phone numbers are compared (E.164), or null for what is no valid number.
 * The screens' `toE164Phone` gives the same.
 */
export function normalizePhone(input: string | null | undefined, region: CountryCode = DEFAULT_REGION) {
  const phone = parsePhoneNumberFromString(String(input ?? '').trim(), region);
  return phone?.isValid() ? phone.number : null;
}
