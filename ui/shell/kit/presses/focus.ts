import {
  type Change,
  drop,
  justNow,
  LONG_AGO,
  lookAgain,
  type Page,
  SEEN_MS,
  type Sight,
  TEXT,
  thingOf,
} from './page.ts';

/** Keys that go elsewhere. A menu is also searched by letters. */
const LEADS = /^(Tab|Arrow.+|Home|End|Page.+|\S)$/;

/** Answers how to look at what has the focus after a change. */
export function followFocus(page: Page, listening: AddEventListenerOptions) {
  let sight: Sight = { since: LONG_AGO };
  /** By a key that goes elsewhere, or by a press. A question takes the focus by itself. */
  let isLed = false;
  let leadEnds = 0;
  let pressed: KeyboardEvent | undefined;
  /** The last Enter in a text, until something is written. */
  let entered: KeyboardEvent | undefined;

  function look(change: Change) {
    const last = sight;
    sight = lookAgain(sight, document.activeElement, isLed ? LONG_AGO : change);
    if (sight !== last && sight.thing?.matches(TEXT)) page.leadsTo(sight.since);
  }

  function counts(event: KeyboardEvent) {
    const { key, repeat, target, timeStamp } = event;
    const field = target as Element;
    const writing = { Enter: 'textarea', ' ': TEXT }[key];
    if (!writing || field.matches(writing)) return true;
    if (repeat) return false; // held for a moment too long, it would answer the question that it has opened
    page.catchUp();
    if (!field.matches(TEXT)) return timeStamp - sight.since.drawnAt >= SEEN_MS;
    // Pressed twice it is one press: the first may have emptied the field, and the second would find that at fault.
    const isHalf = entered?.target === target && timeStamp - entered.timeStamp < SEEN_MS;
    entered = event;
    return !isHalf;
  }

  function press(event: KeyboardEvent) {
    const isWritten = (event.target as Element).matches(TEXT);
    lead((isWritten ? /^Tab$/ : LEADS).test(event.key));
    if (!event.repeat) pressed = event;
    if (counts(event)) page.expectOutcome(event);
    else drop(event);
  }

  /** Space presses a button once it is let go. */
  function finish(event: KeyboardEvent) {
    endLead();
    if (event.key === ' ' && pressed && page.hasTurned(thingOf(event.target as Element), pressed))
      drop(event);
  }

  function lead(isNow: boolean) {
    clearTimeout(leadEnds);
    isLed = isNow;
  }
  /** Menus and lists move the focus a moment after the key, and the next key may be quicker. */
  function endLead() {
    leadEnds = window.setTimeout(lead, 0, false);
  }

  window.addEventListener('keydown', press, listening);
  window.addEventListener('input', () => (entered = undefined), listening);
  window.addEventListener('focusin', () => look(justNow()), listening);
  window.addEventListener('keyup', finish, listening);
  window.addEventListener('pointerdown', () => lead(true), listening);
  window.addEventListener('pointerup', () => lead(false), listening);
  return look;
}
