import type { LessonEvent } from './lesson-events.ts';

const ROWS_PER_DAY = 10;

/**
 * What a month's cells have room for: each day's first lessons, and one row that counts the others. The
 * calendar's own limit would draw all of a large centre's three thousand before it hid them.
 */
export function fitIntoMonth(lessons: LessonEvent[]) {
  const days = Map.groupBy(lessons, ({ occurrence }) => occurrence.originalDate);
  return [...days].flatMap(([day, all]) => {
    if (all.length <= ROWS_PER_DAY) return all;
    const first = all.toSorted((a, b) => a.start.localeCompare(b.start)).slice(0, ROWS_PER_DAY - 1);
    const others = {
      title: `+${all.length - first.length}`,
      start: `${day}T23:59`,
      end: `${day}T23:59:59`,
      classNames: ['lesson-more'],
    };
    return [...first, others];
  });
}
