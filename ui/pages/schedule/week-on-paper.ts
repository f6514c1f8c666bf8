import type FullCalendar from '@fullcalendar/react';
import { type RefObject, useEffect } from 'react';

/** Nobody can press "+3" on paper: there, a week that lacks lessons shows more side by side, or else is a list. */
export function useWholeWeekOnPaper(calendar: RefObject<FullCalendar | null>) {
  useEffect(() => {
    const lacksLessons = () => document.querySelector('.fc-timegrid-more-link');
    function print() {
      const api = calendar.current?.getApi();
      if (!api || !lacksLessons()) return;
      const scrolled = [...document.querySelectorAll('main, .fc-view-harness')].map(
        box => [box, box.scrollLeft, box.scrollTop] as const,
      );
      const restore = () => {
        api.changeView('timeGridWeek');
        for (const [box, left, top] of scrolled) box.scrollTo(left, top);
      };
      window.addEventListener('afterprint', restore, { once: true });
      api.changeView('weekOnPaper');
      if (lacksLessons()) api.changeView('listWeek');
    }
    window.addEventListener('beforeprint', print);
    return () => window.removeEventListener('beforeprint', print);
  }, [calendar]);
}
