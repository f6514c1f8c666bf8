/*
 * Writes weekdays in their short form from the translated texts, and joins them with the
 * language's own separator.
 */
import { weekdayKey } from '../../../common/schedule.ts';
import type { Weekday } from '../../../db/schema/index.ts';
import type { Translate } from '../contexts/language.tsx';

export const shortDayName = (day: Weekday, t: Translate) => t(`common.days_short.${weekdayKey(day)}`);

/** "Sat, Tue", in the order given. */
export const formatWeekdays = (days: Weekday[], t: Translate) =>
  days.map(day => shortDayName(day, t)).join(t('common.list_separator'));
