import { useEffect } from 'react';

/** What operating systems allow between the two presses of a double click. */
const DOUBLE_CLICK_MS = 500;
/** Further than a hand at rest slips, and nearer than the next button. */
const SLIP_PX = 12;

/**
 * Many people press everything twice. The second press of a double click is none, or it would go into whatever the
 * first has opened. Two kinds of things take it, if they took the first as well: texts, in which it selects a word, and
 * what is pressed in a row, such as the arrows of a calendar, which is marked by `data-repeats`. Mounted once.
 */
export function useDoubleClicks() {
  useEffect(() => {
    let last: PointerEvent | undefined;
    let firstTarget: Element;
    let isDropped = false;

    function leave(event: PointerEvent) {
      if (last && Math.hypot(event.clientX - last.clientX, event.clientY - last.clientY) > SLIP_PX) {
        last = undefined;
      }
    }

    function judge(event: PointerEvent) {
      leave(event); // a finger comes from nowhere
      const target = event.target as Element;
      const isSecond = last?.button === event.button && event.timeStamp - last.timeStamp < DOUBLE_CLICK_MS;
      if (!isSecond) firstTarget = target;
      isDropped = isSecond && !takesBoth(firstTarget, target);
      last = event;
    }

    function drop(event: MouseEvent) {
      const isByHand = event.detail > 0 || event.type.startsWith('pointer'); // not by a key or a program
      if (!isDropped || !isByHand) return;
      event.preventDefault(); // nor does it take the focus along
      event.stopImmediatePropagation();
    }

    const unmounted = new AbortController();
    const first = { capture: true, signal: unmounted.signal };
    window.addEventListener('pointermove', leave, first);
    window.addEventListener('pointerdown', judge, first);
    for (const type of ['pointerdown', 'mousedown', 'pointerup', 'mouseup', 'click'] as const) {
      window.addEventListener(type, drop, first);
    }
    return () => unmounted.abort();
  }, []);
}

function takesBoth(first: Element, second: Element) {
  const repeated = second.closest('[data-repeats]');
  if (repeated) return repeated.contains(first);
  return first === second && getComputedStyle(second).cursor !== 'pointer';
}
