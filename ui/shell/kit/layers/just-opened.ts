import { TEXT } from '../writing.ts';

/** Nobody can see a new dialog and react to it sooner. */
const SEEN_MS = 250;

const PRESS = ['pointerdown', 'mousedown', 'pointerup', 'mouseup', 'keydown', 'click'] as const;

/**
 * The `ref` of a dialog, menu or list. For the first quarter of a second, ignores clicks and keys in it, and on the
 * button that opened it. Otherwise a double click or a held Enter would choose something in it, or close it.
 */
export function ignoreEarlyPresses(layer: HTMLElement | null) {
  if (!layer) return;
  const all = layer.closest('.scrim') ?? layer;
  let seenFrom = Number.POSITIVE_INFINITY;
  requestAnimationFrame(() => {
    seenFrom = Math.min(seenFrom, performance.now() + SEEN_MS);
  });
  /** Whether the current press began too early. Its later events are ignored too. */
  let isEarly: boolean | undefined;

  const listening = new AbortController();
  function hold(event: Event) {
    if (!layer?.isConnected) return afterwards(event);
    const target = event.target as Element;
    if (event instanceof KeyboardEvent && (!['Enter', ' '].includes(event.key) || target.matches(TEXT))) {
      seenFrom = 0; // a user who types or moves through a menu has seen it
      return;
    }
    if (event.type === 'pointerdown' || event.type === 'keydown')
      isEarly = event.timeStamp < seenFrom || (event as KeyboardEvent).repeat;
    const isDropped = isEarly ?? event.timeStamp < seenFrom;
    if (event.type === 'click') isEarly = undefined;

    // While a modal list is open, clicks on its button arrive at the document.
    const isOnOpener = target === document.documentElement || target.closest(`[aria-controls="${layer.id}"]`);
    if (isDropped && (all.contains(target) || isOnOpener)) drop(event);
  }
  /** If a double click has closed the layer, its second click must not press what was behind it. */
  function afterwards(event: Event) {
    if ((event as MouseEvent).detail > 1) drop(event);
    else if (event.type === 'mousedown') listening.abort();
  }
  for (const type of PRESS) window.addEventListener(type, hold, { capture: true, signal: listening.signal });
}

function drop(event: Event) {
  event.preventDefault();
  event.stopImmediatePropagation();
}
