import { TEXT } from '../writing.ts';

/** Nobody can see a new dialog and react to it sooner. */
const SEEN_MS = 250;

/** Windows takes two clicks within this time for a double click. The browser only says so after `pointerdown`. */
const DOUBLE_CLICK_MS = 500;

/** Whoever sees no effect presses the same spot again, a second later. By then, another button can lie there. */
const AGAIN_MS = 1500;
const SPOT_PX = 16;

/**
 * Not selects and what is in a field, since what is typed next would go into another one. Not those either that are pressed
 * for one row after the other.
 */
const BUTTON = 'button:not([role], .input, .input *, [data-repeated])';

/** The last one that wasn't ignored. */
let lastPress: PointerEvent | undefined;
document.addEventListener('pointerdown', press => {
  lastPress = press;
});

/** Where Enter and the space bar are heard at once. No Enter opens a calendar, but the arrow down does. */
const FREE = `${TEXT}, .month *`;

const PRESS = ['pointerdown', 'mousedown', 'pointerup', 'mouseup', 'keydown', 'click'] as const;

/**
 * The `ref` of a dialog, menu or list. Ignores clicks and keys in it for the first quarter of a second, and the second
 * click of the double click that opened it, also on the button that did. Otherwise a double click or a held Enter would
 * choose something in it, or close it. Its buttons ignore clicks for longer where the user pressed last before it came.
 */
export function ignoreEarlyPresses(layer: HTMLElement | null) {
  if (!layer) return;
  const all = layer.closest('.scrim') ?? layer;
  let shownAt = Number.POSITIVE_INFINITY;
  requestAnimationFrame(() => {
    shownAt = Math.min(shownAt, performance.now());
  });
  /** Whether the current press began too early. Its later events are ignored too. */
  let isEarly: boolean | undefined;
  /** Whether the browser still counts on from the click that opened the layer. */
  let isSameClick = true;

  const listening = new AbortController();
  function hold(event: Event) {
    if (!layer?.isConnected) return afterwards(event);
    const target = event.target as Element;
    if (event instanceof KeyboardEvent && (!['Enter', ' '].includes(event.key) || target.matches(FREE))) {
      shownAt = Number.NEGATIVE_INFINITY; // a user who types or moves through a menu has seen it
      return;
    }
    // While a modal list is open, clicks on its button arrive at the document.
    const isOnOpener = target === document.documentElement || target.closest(`[aria-controls="${layer.id}"]`);
    const closes = isOnOpener || target.matches('.scrim');
    const waits = closes ? DOUBLE_CLICK_MS : isAgain(event, shownAt) ? AGAIN_MS : SEEN_MS;
    const isSoon = event.timeStamp < shownAt + waits;
    if (event.type === 'pointerdown') isEarly = isSoon;
    if (event instanceof KeyboardEvent) isEarly = isSoon || event.repeat;
    // If `isEarly` isn't known, this is still the press that opened the layer.
    if (event.type === 'mousedown' && isEarly !== undefined) {
      isSameClick &&= (event as MouseEvent).detail > 1;
      isEarly ||= isSameClick;
    }
    const isDropped = isEarly ?? isSoon;
    if (event.type === 'click') isEarly = undefined;

    if (isDropped && (all.contains(target) || isOnOpener)) drop(event);
  }
  /** If a double click has closed the layer, its second click must not press what was behind it. */
  function afterwards(event: Event) {
    if ((event as MouseEvent).detail > 1) drop(event);
    else if (event.type === 'mousedown') listening.abort();
  }
  for (const type of PRESS) window.addEventListener(type, hold, { capture: true, signal: listening.signal });
}

/** Whether a button is pressed where the last press was, before the button came. */
function isAgain(event: Event, shownAt: number) {
  if (!(event instanceof MouseEvent) || !lastPress || lastPress.timeStamp > shownAt) return false;
  const distance = Math.hypot(event.clientX - lastPress.clientX, event.clientY - lastPress.clientY);
  return distance <= SPOT_PX && Boolean((event.target as Element).closest(BUTTON));
}

function drop(event: Event) {
  event.preventDefault();
  event.stopImmediatePropagation();
}
