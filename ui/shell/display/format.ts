import { now } from '../../../common/clock.ts';
import { translate } from '../../../common/texts.ts';
import type { Translate } from '../contexts/language.tsx';

type Value = number | string | null | undefined;

/** Arabic conventions, but always the digits 0 to 9. */
export const numberLocale = (language: string) => (language === 'ar' ? 'ar-EG-u-nu-latn' : 'en-US');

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

const english: Translate = (key, params) => translate('en', key, params);

/** How long ago an instant was, in words as short as "5m ago". */
export function formatRelativeTime(instant: Date | string, t = english) {
  const minutes = Math.floor((+now() - new Date(instant).getTime()) / 60_000);
  const hours = Math.floor(minutes / 60);
  const days = Math.floor(hours / 24);
  if (minutes < 1) return t('activity.time.just_now');
  if (hours < 1) return t('activity.time.minutes_ago', { count: minutes });
  if (days < 1) return t('activity.time.hours_ago', { count: hours });
  if (days < 30) return t('activity.time.days_ago', { count: days });
  return t('activity.time.months_ago', { count: Math.floor(days / 30) });
}

/**
 * Does inside a text what `<bdi>` does on a page: a phone, time or range keeps its order in an Arabic sentence. Also
 * keeps days such as 2026-12-28 on one line, since a line break would reverse their parts.
 */
export const isolated = (value: string) =>
  `\u2068${value.replace(/(?<=\b\d{4}(-\d\d)?)-(?=\d\d\b)/g, '-\u2060')}\u2069`;

/** "أولى ثانوي · 01001234567". Leaves out what is empty, and says nothing twice. */
export const listTraits = (...traits: (string | null | undefined)[]) =>
  [...new Set(traits)].flatMap(trait => (trait ? isolated(trait) : [])).join(' · ');

export const listNames = (names: string[]) => names.map(isolated).join(' • ');
