import { latinDigits } from '../../../../common/digits.ts';

/**
 * Reads 1250.5, 1,250.5 and 1250,5, in Arabic digits and marks too. Null for a number that is only begun
 * ("", "-", "."), undefined for a text that cannot become one.
 */
export function parseNumber(text: string) {
  const typed = latinDigits(text)
    .replace(/[\s\u066C\u200E\u200F]/g, '')
    .replace(/\u066B/g, '.')
    .replace(/\u060C/g, ',');
  if (!/^-?[\d,]*\.?\d*$/.test(typed)) return undefined;
  const commaIsPoint = /^-?(0?,\d*|\d+,(\d{0,2}|\d{4,}))$/.test(typed);
  const plain = typed.replaceAll(',', commaIsPoint ? '.' : '');
  return /\d/.test(plain) ? Number(plain) : null;
}

const TIME = /^(\d{1,2}?)(?:[:.,\s](\d{0,2})|(\d{2}))?\s*(?:(am?|\u0635)|(pm?|\u0645))?$/i;

/** Reads 16:30, 1630, 16.30, 16 and 4:30 pm, in Arabic too, as HH:mm; null when the text names no time. */
export function parseTime(text: string) {
  const [, hours, afterMark, joined, morning, evening] = latinDigits(text).trim().match(TIME) ?? [];
  const minute = Number(afterMark ?? joined ?? 0);
  const hour = Number(hours);
  if (!hours || minute > 59 || hour > (morning || evening ? 12 : 23)) return null;
  return timeOfMinute((morning || evening ? (hour % 12) + (evening ? 12 : 0) : hour) * 60 + minute);
}

const DAY_MINUTES = 24 * 60;

/** The next or previous quarter of an hour, round the clock. */
export function stepTime(time: string, direction: number) {
  const quarters = (Number(time.slice(0, 2)) * 60 + Number(time.slice(3, 5))) / 15;
  const next = (direction > 0 ? Math.floor(quarters) : Math.ceil(quarters)) + direction;
  return timeOfMinute((next * 15 + DAY_MINUTES) % DAY_MINUTES);
}

const timeOfMinute = (minute: number) => new Date(minute * 60_000).toISOString().slice(11, 16);
