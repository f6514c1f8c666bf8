import { TEXT } from '../writing.ts';

/** Nobody sees what has come, and means it with a press, any sooner. */
const SEEN_MS = 250;

const PRESS = ['pointerdown', 'mousedown', 'pointerup', 'mouseup', 'keydown', 'click'] as const;

/**
 * The `ref` of a dialog, menu or list: what has just opened takes no press for a quarter of a second, nor does another
 * one on the button behind it close it. So the second half of a double click, or an Enter that is held, answers nothing.
 */
export function takesNoPressYet(layer: HTMLElement | null) {
  if (!layer) return;
  const all = layer.closest('.scrim') ?? layer;
  let seenFrom = Number.POSITIVE_INFINITY;
  requestAnimationFrame(() => {
    seenFrom = Math.min(seenFrom, performance.now() + SEEN_MS);
  });
  /** Whether the press that is under way began too early: what follows of it belongs to it. */
  let isEarly: boolean | undefined;

  const listening = new AbortController();
  function hold(event: Event) {
    if (!layer?.isConnected) return afterwards(event);
    const target = event.target as Element;
    if (event instanceof KeyboardEvent && (!['Enter', ' '].includes(event.key) || target.matches(TEXT))) {
      seenFrom = 0; // whoever moves through a menu or writes in a form has seen it
      return;
    }
    if (event.type === 'pointerdown' || event.type === 'keydown')
      isEarly = event.timeStamp < seenFrom || (event as KeyboardEvent).repeat;
    const isDropped = isEarly ?? event.timeStamp < seenFrom;
    if (event.type === 'click') isEarly = undefined;

    // Behind a modal list the button that has opened it can't be reached, and the page takes its press.
    const isOnOpener = target === document.documentElement || target.closest(`[aria-controls="${layer.id}"]`);
    if (isDropped && (all.contains(target) || isOnOpener)) drop(event);
  }
  /** A double click that has closed it doesn't go on to what lay behind it. */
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
