import { now } from '../../../common/clock.ts';
import { type Language, translate } from '../../../common/texts.ts';
import { numberLocale } from '../../shell/display/format.ts';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

/** Rounded, unlike the times in the activity log. After a month, it is the date. */
export function supportRelativeTime(instant: string | undefined, language: Language, at = +now()) {
  if (!instant) return '';
  const age = at - Date.parse(instant);
  const ago = (name: string, unit: number) =>
    translate(language, `activity.time.${name}_ago`, { count: Math.max(1, Math.round(age / unit)) });
  if (age < HOUR) return ago('minutes', MINUTE);
  if (age < DAY) return ago('hours', HOUR);
  if (age < 30 * DAY) return ago('days', DAY);
  return new Date(instant).toLocaleDateString(numberLocale(language));
}
