import type { LessonEvent } from './lesson-events.ts';

const ROWS_PER_DAY = 10;

/**
 * Each day's first lessons, and a row with the number of the others. The calendar's own limit is slow, since it renders
 * all lessons before it hides some: a large centre has three thousand.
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
