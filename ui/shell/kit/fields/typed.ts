import { daysBetween, parseDay, today } from '../../../../common/day.ts';
import { findLink } from '../../../../common/link.ts';
import { minutesToTime, timeToMinutes } from '../../../../common/schedule.ts';
import { plain } from '../../../../common/search.ts';
import type { PlainKey, TextParams } from '../../../../common/texts.ts';
import words from './typed-words.json' with { type: 'json' };

const { arabicKeys, units } = words;

/** The value of a typed text, or why the text is refused. */
export type Reading<V> =
  { value: V; isAsTyped: boolean } | { refusal: { key: PlainKey; params?: TextParams } };

const refuse = (key: PlainKey, params?: TextParams) => ({ refusal: { key, params } });

export interface NumberRules {
  min?: number;
  max?: number;
  /** How many decimal places are allowed; none by default. */
  decimals?: number;
  /** Saves the nearest allowed number instead of refusing one. */
  held?: boolean;
  /** Saved for an empty field, and with `held` also for a 0 below `min`. */
  empty?: number;
  /** Allowed beside the number, which may have been copied with it. */
  unit?: keyof typeof units;
}

export function readNumber(text: string, rules: NumberRules): Reading<number | null> {
  const { min = -Infinity, max = Infinity, decimals = 0, held, empty = null } = rules;
  const typed = parseNumber(text, rules);
  if (typed === undefined) return refuse('common.number_input.unread');
  if (typed === null && text.trim()) return refuse('common.number_input.unfinished');

  if (typed === null) return { value: empty, isAsTyped: empty === null };
  if (held) {
    const value = nearest(typed === 0 && min > 0 ? (empty ?? 0) : typed, rules);
    return { value, isAsTyped: value === typed };
  }
  if (shorten(typed, decimals) !== typed)
    return refuse(`common.number_input.${decimals ? 'decimals' : 'whole'}`, { max: decimals });
  if (typed < min || typed > max) {
    const bounds = max === Infinity ? 'at_least' : min === -Infinity ? 'at_most' : 'between';
    return refuse(`common.number_input.${bounds}`, { min, max });
  }
  return { value: typed, isAsTyped: true };
}

/** The nearest number that the rules allow. */
export const nearest = (number: number, { min = -Infinity, max = Infinity, decimals }: NumberRules) =>
  Math.min(max, Math.max(min, shorten(number, decimals)));

const shorten = (number: number, decimals = 0) =>
  decimals ? Number(number.toFixed(decimals)) : Math.trunc(number);

function reading(text: string, meant: string | null, unread: PlainKey): Reading<string> {
  const value = text.trim() && meant;
  return value === null ? refuse(unread) : { value, isAsTyped: true };
}

/** Like `plain`. After a digit, also replaces Arabic letters by the marks that are on the same keys. */
const plainMarks = (text: string) =>
  Object.entries(arabicKeys).reduce(
    (typed, [letter, mark]) => typed.replace(new RegExp(`(?<=\\d)${letter}`, 'g'), mark),
    plain(text),
  );

/**
 * Reads 1250.5, 1,250.5 and 1250,5, also in Arabic digits and marks, and with the unit. Null for an unfinished number
 * ("", "-", "."), undefined for other texts. In Arabic, the minus is also written behind: 120-. Where no number may be
 * below 0, that is a slip of the finger: the key is beside the 0.
 */
export function parseNumber(text: string, { unit, min = -Infinity }: Pick<NumberRules, 'unit' | 'min'> = {}) {
  const written = withoutUnit(plainMarks(text), unit)
    .replace(/[\u066C\u061C]/g, '')
    .replace(/\u066B/g, '.')
    .replace(/\u060C/g, ',')
    .replace(/\u2212/g, '-');
  const typed = min < 0 ? written.replace(/^([^-]+)-$/, '-$1') : written;
  if (!/^[-+]?[\d,]*\.?\d*$/.test(typed)) return undefined;
  const commaIsPoint = /^[-+]?(0?,\d*|\d+,(\d{0,2}|\d{4,}))$/.test(typed);
  const number = typed.replaceAll(',', commaIsPoint ? '.' : '');
  return /\d/.test(number) ? Number(number) : null;
}

function withoutUnit(text: string, unit?: keyof typeof units) {
  if (!unit) return text;
  const names = units[unit];
  return text.replace(new RegExp(`^(${names})\\s*(?=.)|(?<=.)\\s*(${names})$`), '');
}

const TIME =
  /^(\d{1,2}?)(?:[:.,\s](\d{0,2})|(\d{2}))?\s*(?:(a\.?m?\.?|\u0635(?:\u0628\u0627\u062D\u0627?)?)|(p\.?m?\.?|\u0645(?:\u0633\u0627(?:\u0621\u0627?)?)?))?$/;

/**
 * The times that a text can mean, as HH:mm. One for 16:30, 1630, 16.30, 16, 04:30, 4:30 pm and 4:30 مساءً. Two for 4:30,
 * in the morning and in the afternoon.
 */
export function timesIn(text: string): string[] {
  const [, hours, afterMark, joined, morning, evening] = plainMarks(text).match(TIME) ?? [];
  const minute = Number(afterMark ?? joined ?? 0);
  const hour = Number(hours);
  const isHalf = morning || evening;
  if (!hours || minute > 59 || hour > (isHalf ? 12 : 23)) return [];
  if (!isHalf && (hours.startsWith('0') || hour > 12)) return [minutesToTime(hour * 60 + minute)];
  const early = minutesToTime((hour % 12) * 60 + minute);
  const late = otherHalf(early);
  if (isHalf) return [morning ? early : late];
  return [early, late];
}

/** 19:00 for 07:00, and 07:00 for 19:00. */
export const otherHalf = (time: string) =>
  minutesToTime((timeToMinutes(time) + DAY_MINUTES / 2) % DAY_MINUTES);

/**
 * The new end when the start changes: 20:00–22:00 becomes 08:00–10:00. An end before the start was right already:
 * 20:00–12:00 becomes 08:00–12:00.
 */
export const endAlong = (start: string, end: string, newStart: string) =>
  start && end > start
    ? minutesToTime(timeToMinutes(newStart) + timeToMinutes(end) - timeToMinutes(start))
    : end;

/** Nobody teaches then: 04:00 was probably meant as 16:00. */
export const isAtNight = (time: string) => time >= '01:00' && time < '07:00';

interface AroundTime {
  /** The value before the user typed. */
  over?: string;
  /** If this is the end of something: the time at which it begins. */
  start?: string;
  /** If this is the end of something that is extended, such as an open exam. */
  isExtended?: boolean;
}

/**
 * If a text can mean two times, returns the likelier one. An end is the first of them after its start, or the one near
 * the old end if that is extended. Other times are between 9:00 and 20:59, but those from 7:00 to 9:59 are near the old
 * value if there is one.
 */
export function parseTime(text: string, { over = '', start = '', isExtended }: AroundTime = {}) {
  const [early, late] = timesIn(text);
  if (!early || !late) return early ?? null;
  if (isExtended) return early > start && !isAtNight(early) && !isNearer(late, early, over) ? early : late;
  const following = start && [early, late].find(time => time > start);
  if (following) return following;
  const isLate = over && early >= '07:00' && early < '10:00' ? !isNearer(early, late, over) : early < '09:00';
  return isLate ? late : early;
}

function isNearer(one: string, other: string, to: string) {
  const distance = (time: string) => Math.abs(timeToMinutes(time) - timeToMinutes(to));
  return distance(one) < distance(other);
}

/**
 * Reads what `parseDay` does, and also 15102026, 151026 and 15/10. Without a year, it is the nearest such day, or the
 * next one if `isToCome`.
 */
export function parseTypedDay(text: string, isToCome = false) {
  const typed = plainMarks(text).replace(/^(\d\d)(\d\d)(\d\d|\d{4})$/, '$1/$2/$3');
  return parseDay(typed) ?? nearestDay(typed, isToCome);
}

function nearestDay(withoutYear: string, isToCome: boolean) {
  const now = today();
  const distance = (day: string) => Math.abs(daysBetween(now, day));
  const [nearest = null] = [-1, 0, 1]
    .flatMap(years => parseDay(`${withoutYear}/${Number(now.slice(0, 4)) + years}`) ?? [])
    .filter(day => !isToCome || day >= now)
    .sort((one, other) => distance(one) - distance(other));
  return nearest;
}

export const readDay = (text: string, isToCome?: boolean) =>
  reading(text, parseTypedDay(text, isToCome), 'common.date_input.unread');
export const readTime = (text: string, around?: AroundTime) =>
  reading(text, parseTime(text, around), 'common.time_input.unread');
export const readLink = (text: string) => reading(text, findLink(text), 'common.link_input.unread');

const DAY_MINUTES = 24 * 60;

/** The next or previous quarter of an hour, round the clock. */
export function stepTime(time: string, direction: number) {
  const quarters = timeToMinutes(time) / 15;
  const next = (direction > 0 ? Math.floor(quarters) : Math.ceil(quarters)) + direction;
  return minutesToTime((next * 15 + DAY_MINUTES) % DAY_MINUTES);
}
