import { type Occurrence, scheduledSlot } from '../../../common/occurrences.ts';
import type { LessonNews, Misled } from '../../../host/lib/lessons/expectations.ts';
import type { VerticalT } from '../../shell/contexts/language.tsx';
import type { Message } from '../../shell/data/errors.ts';
import { isolated, listStudents } from '../../shell/display/format.ts';

/** Says what misled families were told last. Families that were told the same share a line. */
export function linesOn(misled: Misled[], students: number, t: VerticalT) {
  const alike = Map.groupBy(misled, ({ told }) => JSON.stringify(told));
  return [...alike.values()].map(families => {
    const names = listStudents(
      families.map(({ name }) => name),
      students,
      t,
    );
    const [{ told }] = families as [Misled];
    if (typeof told === 'string') return t(`schedule.news.told_${told}`, { names });
    return t('schedule.news.told_moved', { names, date: isolated(told.date), time: isolated(told.time) });
  });
}

/** The toast after a change, with the families to call. The next toast about the lesson replaces it. */
export function tellNews(
  head: Message & object,
  occurrence: Occurrence,
  news: LessonNews | null,
  t: VerticalT,
): Message {
  const { groupId, originalDate } = scheduledSlot(occurrence);
  const about = `${groupId} ${originalDate}`;
  const urgent = { tone: 'warning', lasting: true, about } as const;
  if (!news) return { ...head, ...urgent, lines: [t('schedule.news.unknown')] };

  const { takesPlace, students, misled } = news;
  const truth = t(`schedule.news.${takesPlace ? 'takes_place' : 'off'}`, {
    group: isolated(occurrence.groupName),
    date: isolated(takesPlace?.date ?? originalDate),
    time: isolated(takesPlace?.time ?? ''),
  });
  if (!misled.length) return { ...head, about, lines: [truth] };

  return {
    ...head,
    ...urgent,
    lines: [`${truth} ${t('schedule.news.call_them')}`, ...linesOn(misled, students, t)],
  };
}
