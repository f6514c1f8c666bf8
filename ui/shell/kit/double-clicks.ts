import { useEffect } from 'react';

/** Nobody sees what a press has done, and means another at the same place, any sooner. */
const SECOND_THOUGHT_MS = 400;
/** Further than a hand at rest slips, and nearer than the next button. */
const SLIP_PX = 12;

/**
 * Many people press everything twice. The second press of a double click is none, or it would go into whatever the
 * first has opened. Two kinds of things take it, if they took the first as well: texts, in which it selects a word, and
 * what is pressed in a row, such as the arrows of a calendar, which is marked by `data-repeats`. Mounted once.
 */
export function useDoubleClicks() {
  useEffect(() => {
    /** Where the hand has pressed and still is. */
    let place: PointerEvent | undefined;
    let firstTarget: Element;
    /** When the last press showed what it does: on a slow computer that takes a while. */
    let shownAt = 0;
    let isDropped = false;

    function leave(event: PointerEvent) {
      if (place && Math.hypot(event.clientX - place.clientX, event.clientY - place.clientY) > SLIP_PX) {
        place = undefined;
      }
    }

    function press(event: PointerEvent) {
      leave(event); // a finger comes from nowhere
      const target = event.target as Element;
      const isSecond = place?.button === event.button && event.timeStamp - shownAt < SECOND_THOUGHT_MS;
      if (!isSecond) firstTarget = target;
      isDropped = isSecond && !takesBoth(firstTarget, target);
      if (!isDropped) place = event;
    }

    function release() {
      if (isDropped) return; // it did nothing, so whoever goes on pressing is heard again
      shownAt = Number.POSITIVE_INFINITY;
      requestAnimationFrame(now => {
        shownAt = now;
      });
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
    window.addEventListener('pointerdown', press, first);
    window.addEventListener('pointerup', release, first);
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
