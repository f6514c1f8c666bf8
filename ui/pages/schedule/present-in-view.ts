import { type RefObject, useEffect } from 'react';

/** Lessons below it should be in view too. */
const LOWEST = 0.8;

const VIEW_BUTTONS = '.fc-toolbar-chunk:last-child button, .fc-today-button';
const PRESENT = '.fc-timegrid-now-indicator-line, .fc-daygrid-day.fc-day-today, .fc-list-day.fc-day-today';

/**
 * Scrolls to the present hour, today's row in a month or today's heading in the list, if the page or the toolbar opens a
 * view. At once, since a press would miss if lessons moved later. "+5" opens its day at the hour that was pressed.
 */
export function usePresentInView(frame: RefObject<HTMLElement | null>) {
  useEffect(() => {
    const calendar = frame.current;
    const unmounted = new AbortController();
    const bring = () => requestAnimationFrame(() => calendar && bringPresent(calendar));
    const press = ({ target }: Event) => {
      if ((target as Element).closest(VIEW_BUTTONS)) bring();
    };
    bring();
    calendar?.addEventListener('click', press, { signal: unmounted.signal });
    return () => unmounted.abort();
  }, [frame]);
}

function bringPresent(calendar: HTMLElement) {
  const present = calendar.querySelector(PRESENT);
  const toolbar = calendar.querySelector('.fc-toolbar');
  if (!present || !toolbar) return;
  const { top, bottom } = present.getBoundingClientRect();
  const isInView = top >= toolbar.getBoundingClientRect().bottom && bottom <= window.innerHeight * LOWEST;
  const place = present.matches('td, tr') ? 'start' : 'center';
  present.scrollIntoView({ block: isInView ? 'nearest' : place }); // a small window's week also scrolls sideways
}
