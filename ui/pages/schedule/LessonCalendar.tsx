import type { CalendarOptions, EventClickArg, EventSourceFunc } from '@fullcalendar/core';
import arabic from '@fullcalendar/core/locales/ar';
import dayGrid from '@fullcalendar/daygrid';
import list from '@fullcalendar/list';
import FullCalendar from '@fullcalendar/react';
import timeGrid from '@fullcalendar/timegrid';
import { memo, useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { now } from '../../../common/clock.ts';
import { addDays, today } from '../../../common/day.ts';
import { useLanguage, useVerticalT } from '../../shell/contexts/language.tsx';
import { differ } from '../../shell/data/changes.ts';
import { useRefreshOnceOutdated } from '../../shell/data/outdated.ts';
import { numberLocale } from '../../shell/display/format.ts';
import { onceReleased } from '../../shell/kit/index.ts';
import { hoursFor, USUAL_HOURS } from './hours.ts';
import { type LessonEvent, type ShownLesson, toDateOnly } from './lesson-events.ts';
import { fitIntoMonth } from './month.ts';
import { usePresentInView } from './present-in-view.ts';
import { useWholeWeekOnPaper } from './week-on-paper.ts';

/** Both days included. */
export interface DayRange {
  from: string;
  to: string;
}

export interface PickedLesson {
  occurrence: ShownLesson;
  x: number;
  y: number;
}

interface LessonCalendarProps {
  /** Undefined while they are loading. */
  lessonsIn: (range: DayRange) => LessonEvent[] | undefined;
  onRange: (range: DayRange) => void;
  onPick: (lesson: PickedLesson) => void;
}

const ARABIC = { ...arabic, code: numberLocale('ar') };
const TIME = { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' } as const;

// Headers and lessons are made with the calendar's own `h`: React components would be rendered late, as portals.
const OPTIONS = {
  plugins: [dayGrid, timeGrid, list],
  initialView: 'timeGridWeek',
  headerToolbar: {
    start: 'prev,next today',
    center: 'title',
    end: 'timeGridWeek,timeGridDay,dayGridMonth,listWeek',
  },
  firstDay: 6,
  height: 'auto',
  slotDuration: '00:30',
  allDaySlot: false,
  slotEventOverlap: false,
  now,
  nowIndicator: true,
  slotLabelFormat: TIME,
  eventTimeFormat: TIME,
  eventInteractive: true,
  lazyFetching: false, // a month has only the lessons for which there is room
  moreLinkClick: 'timeGridDay',
  // For screen readers: makes "+3" a button, and hides the arrows in buttons that have a name.
  moreLinkDidMount: ({ el }) => el.setAttribute('role', 'button'),
  viewDidMount({ el }) {
    for (const arrow of el.closest('.fc')?.querySelectorAll('.fc-icon') ?? []) arrow.ariaHidden = 'true';
  },
  // With this label, screen readers would read only the date of a day in a month, not its lessons.
  dayCellDidMount: ({ el }) => el.removeAttribute('aria-labelledby'),
  views: {
    // In the name's own direction, so that a long name loses its end, not its beginning.
    dayGridMonth: {
      eventDidMount: ({ el }) => el.querySelector('.fc-event-title')?.setAttribute('dir', 'auto'),
    },
    list: {
      eventDidMount({ el, event }) {
        const { note }: ShownLesson = event.extendedProps.occurrence;
        if (note) el.querySelector('.fc-list-event-title')?.append(` · ${note}`);
      },
    },
    timeGrid: {
      dayHeaderFormat: { weekday: 'long' },
      displayEventTime: false, // `eventContent` shows it, since the calendar's own is slow
      dayHeaderContent: ({ text, date }, h) =>
        h('div', { class: 'contents' }, h('span', null, text), h('b', null, date.getDate())),
      eventContent({ event }, h) {
        const lesson: ShownLesson = event.extendedProps.occurrence;
        const mark = event.title.slice(lesson.groupName.length);
        return h(
          'div',
          { class: 'lesson-text', title: [event.title, lesson.note].filter(Boolean).join('\n') },
          h('time', null, lesson.originalStartTime, h('i', null, `–${lesson.originalEndTime}`)),
          h('span', { dir: 'auto' }, h('span', null, lesson.groupName), h('em', null, mark)),
        );
      },
    },
    weekOnPaper: { type: 'timeGridWeek', eventMaxStack: 4 },
  },
} satisfies CalendarOptions;

/** How many simultaneous lessons a week shows side by side. The others are counted beside them. */
const [FEW, MORE] = [2, 3].map(eventMaxStack => ({ ...OPTIONS.views, timeGridWeek: { eventMaxStack } }));
const ROOM_FOR_MORE = 1400;

/** Uses the calendar's texts, since its instants are wrong when the clocks change at midnight. Its end is exclusive. */
const daysOf = ({ startStr, endStr }: { startStr: string; endStr: string }): DayRange => ({
  from: toDateOnly(startStr),
  to: addDays(toDateOnly(endStr), -1),
});

export const LessonCalendar = memo(({ lessonsIn, onRange, onPick }: LessonCalendarProps) => {
  const t = useVerticalT();
  const { dir, isRTL } = useLanguage();
  const { frame, calendar, refresh, isWide } = useFittedCalendar();
  const [firstHour, setFirstHour] = useState(USUAL_HOURS.first);
  const [lastHour, setLastHour] = useState(USUAL_HOURS.last);

  const lessonsNow = useRef(lessonsIn);
  const drawn = useRef<{ range: DayRange; lessons?: LessonEvent[] }>(undefined);
  const events = useCallback<EventSourceFunc>((dates, answer) => {
    const range = daysOf(dates);
    if (!drawn.current || differ(range, drawn.current.range))
      drawn.current = { range, lessons: lessonsNow.current(range) };
    const { lessons } = drawn.current;
    if (!lessons) return answer([]);
    const { first, last } = hoursFor(lessons);
    setFirstHour(first);
    setLastHour(last);
    answer(range.to > addDays(range.from, 6) ? fitIntoMonth(lessons) : lessons);
  }, []);
  useEffect(() => {
    lessonsNow.current = lessonsIn;
    if (!drawn.current) return;
    const { range, lessons: last } = drawn.current;
    const lessons = lessonsIn(range);
    // The calendar would replace all its elements, and a click that has begun would be lost.
    if (!differ(lessons, last)) return;
    drawn.current = { range, lessons };
    onceReleased(refresh);
  }, [lessonsIn, refresh]);

  /** The day on which its dates were chosen. */
  const chosenOn = useRef(today());
  const goToToday = useCallback(() => {
    if (chosenOn.current === today()) return;
    chosenOn.current = today();
    calendar.current?.getApi().today();
    // Its own timer for the new day stands still while the computer sleeps. At this event, it looks at the clock.
    document.dispatchEvent(new Event('visibilitychange'));
  }, [calendar]);
  useRefreshOnceOutdated(goToToday);
  usePresentInView(frame);
  useWholeWeekOnPaper(calendar);

  // Kept while the lessons load, because the calendar draws everything anew whenever it is rendered.
  const drawing = useMemo(() => {
    function pick({ event, el, jsEvent, view }: EventClickArg) {
      // A double click on the toolbar: its first click has scrolled a lesson under the mouse.
      if (jsEvent.detail > 1) return;
      const { occurrence } = event.extendedProps;
      if (!occurrence) return view.calendar.changeView('timeGridDay', toDateOnly(event.startStr));
      const { x, bottom } = el.getBoundingClientRect(); // for the keyboard, which has no pointer position
      onPick({ occurrence, x: jsEvent.clientX || x, y: jsEvent.clientY || bottom });
    }

    return (
      <FullCalendar
        ref={calendar}
        {...OPTIONS}
        views={isWide ? MORE : FEW}
        locale={isRTL ? ARABIC : 'en'}
        direction={dir}
        slotMinTime={`${firstHour}:00`}
        slotMaxTime={`${lastHour}:00`}
        buttonText={{
          today: t('schedule.cal.today'),
          day: t('schedule.cal.day'),
          week: t('schedule.cal.week'),
          month: t('schedule.cal.month'),
          list: t('schedule.cal.list'),
        }}
        timeHint={t('schedule.cal.time_hint')}
        eventHint={t('schedule.cal.group_hint')}
        noEventsText={t('common.no_results')}
        events={events}
        datesSet={dates => {
          chosenOn.current = today();
          onRange(daysOf(dates));
        }}
        eventClick={pick}
      />
    );
  }, [calendar, dir, events, firstHour, isRTL, isWide, lastHour, onPick, onRange, t]);

  return <div ref={frame}>{drawing}</div>;
});

/** Fits the calendar when the sidebar is folded or opened. By itself, the calendar only follows the window's size. */
function useFittedCalendar() {
  const frame = useRef<HTMLDivElement>(null);
  const calendar = useRef<FullCalendar>(null);
  const [isWide, setWide] = useState(false);
  useEffect(() => {
    let isDrawn = false;
    const observer = new ResizeObserver(([entry]) => {
      setWide(Number(entry?.contentRect.width) >= ROOM_FOR_MORE);
      // Also when only the height changes: the page's scrollbar comes and goes while a month is drawn.
      if (isDrawn) requestAnimationFrame(() => calendar.current?.getApi().updateSize());
      isDrawn = true;
    });
    if (frame.current) observer.observe(frame.current);
    return () => observer.disconnect();
  }, []);
  const refresh = useCallback(() => {
    if (!frame.current) return;
    // Keeps the height: a month collapses while its lessons are replaced, and the page would scroll up.
    const { style } = frame.current;
    style.minHeight = getComputedStyle(frame.current).height; // not rounded, or the calendar would be fitted anew
    calendar.current?.getApi().refetchEvents();
    requestAnimationFrame(() => {
      style.minHeight = '';
    });
  }, []);
  return { frame, calendar, refresh, isWide };
}
