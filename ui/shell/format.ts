/**
 * Writes numbers and amounts of money for the reader's language. Everything passes through
 * `formatDecimal`, which fixes the number of decimals.
 */
type Value = number | string | null | undefined;

/** Arabic conventions, but always the digits 0 to 9. */
export const numberLocale = (language: string) => (language === 'ar' ? 'ar-EG-u-nu-latn' : 'en-US');

/**
 * Null, empty and unreadable values all become 0, so "NaN" never reaches the screen.
 */
const toNumber = (value: Value) => Number(value) || 0;

export const formatNumber = (value: Value, language: string) =>
  formatDecimal(Math.round(toNumber(value)), language);

export const formatDecimal = (value: Value, language: string, digits = 0) =>
  toNumber(value).toLocaleString(numberLocale(language), {
    minimumFractionDigits: digits,
    maximumFractionDigits: digits,
    signDisplay: 'negative', // no "-0"
  });

export const formatMoney = (value: Value, language: string, currency: string, digits = 0) =>
  `${formatDecimal(value, language, digits)} ${currency}`;
