import {
  type Change,
  CONTROL,
  drop,
  justNow,
  LONG_AGO,
  lookAgain,
  type Page,
  SEEN_MS,
  type Sight,
  thingOf,
} from './page.ts';

/** Under the button that has just seen to a row, people expect that of the next one. */
export const EXPECTED_MS = 150;
/** Between two movements of a hand. */
const REST_MS = 100;
/** Further than a hand at rest slips, and nearer than the next button. */
const SLIP_PX = 12;
/** For so long a page glides on after the wheel has turned. */
const GLIDE_MS = 500;
/** When the hand last set out for something. */
let lastSetOutAt = Number.NEGATIVE_INFINITY;

export const hasSetOutSince = (time = Number.POSITIVE_INFINITY) => lastSetOutAt > time;

/** Answers how to look at what lies under the pointer after a change. */
export function followPointer(page: Page, listening: AddEventListenerOptions) {
  let place = { x: 0, y: 0 };
  let sight: Sight = { since: LONG_AGO };
  /** Where and when the last movement began, and whether it is more than a slip. */
  let origin = place;
  let setOutAt = 0;
  let hasGone = false;
  let movedAt = 0;
  let wheeledAt = 0;
  let pressed: { event: PointerEvent; place: DOMRect; thing: Sight['thing']; name: string } | undefined;
  let isDropped: boolean | undefined;

  function look(change: Change) {
    const target = document.elementFromPoint(place.x, place.y);
    // What lay behind a list that took every press could be seen all the time.
    if (sight.thing === document.documentElement) arriveAt(target);
    else sight = lookAgain(sight, target, change);
  }

  /** There is something else under the pointer because the hand has moved it, or the page. */
  function arriveAt(target: Element | null) {
    const thing = target && thingOf(target);
    if (thing !== sight.thing) sight = { thing, since: thing ? page.lastChangeOf(thing) : LONG_AGO };
  }

  function move(event: PointerEvent) {
    const [begun = event] = event.getCoalescedEvents(); // while the page was busy, the hand moved on
    if (begun.timeStamp - movedAt > REST_MS) {
      origin = place;
      setOutAt = begun.timeStamp;
      hasGone = false;
    }
    movedAt = event.timeStamp;
    place = { x: event.x, y: event.y };
    hasGone ||= distance(place, origin) > SLIP_PX;
    arriveAt(event.target as Element);
    if (!hasGone) return;
    lastSetOutAt = setOutAt;
    if (setOutAt >= sight.since.causedAt) sight.since = LONG_AGO;
  }

  /** A page that grows shorter scrolls by itself. */
  function scroll({ type, timeStamp }: Event) {
    if (type === 'wheel') wheeledAt = timeStamp;
    else if (timeStamp - wheeledAt > GLIDE_MS) look(justNow());
    else arriveAt(document.elementFromPoint(place.x, place.y));
  }

  function press(event: PointerEvent) {
    const { pointerType, pressure } = event;
    // By a screen reader or a voice, wherever the pointer may be. A hand's press has some force.
    if (pointerType === 'mouse' && !pressure) {
      pressed = undefined;
      isDropped = false;
      return;
    }
    if (pointerType !== 'mouse') move(event); // a finger or a pen comes from nowhere
    const last = pressed && distance(event, pressed.event) <= SLIP_PX ? pressed : undefined;
    const isHalf = last && isPartOf(last.event, event);
    page.catchUp();
    const { thing } = sight;
    const name = thing?.matches(CONTROL) ? (thing.ariaLabel ?? thing.textContent) : '';
    const isNext = name && name === last?.name && thing !== last.thing;
    const seenAfter = isNext ? EXPECTED_MS : SEEN_MS;
    isDropped = isHalf || event.timeStamp - sight.since.drawnAt < seenAfter;
    if (isDropped) return;
    pressed = { event, place: (event.target as Element).getBoundingClientRect(), thing, name };
    movedAt = 0; // the next movement begins here
  }

  /** Until a press has shown what it does, the next one belongs to it, except where the two select a word. */
  function isPartOf(last: PointerEvent, { target, timeStamp }: PointerEvent) {
    const answeredAt = page.hasAnswered(last) ? page.lastLead().drawnAt : last.timeStamp;
    return timeStamp - answeredAt < SEEN_MS && getComputedStyle(target as Element).cursor === 'pointer';
  }

  function pass(event: MouseEvent) {
    const isByHand = event.detail > 0 || event.type.startsWith('pointer'); // not by a key or a program
    if (isDropped && isByHand) drop(event);
    else if (pressed) page.expectOutcome(pressed.event);
  }

  /**
   * Where a list moves while the button is held down, the browser gives the click to what lies around both rows, and
   * where a button becomes another, to that.
   */
  function finish(event: MouseEvent) {
    if (!pressed || !event.detail) return;
    const target = pressed.event.target as Element;
    const begun = thingOf(target);
    if (page.hasTurned(begun, pressed.event)) return drop(event);
    if (begun === thingOf(event.target as Element) || distance(event, pressed.event) > SLIP_PX) return;
    if (!target.isConnected || !distance(target.getBoundingClientRect(), pressed.place)) return;
    drop(event);
    target.dispatchEvent(new MouseEvent('click', event));
  }

  window.addEventListener('pointermove', move, listening);
  window.addEventListener('wheel', scroll, listening);
  window.addEventListener('scroll', scroll, listening);
  window.addEventListener('transitionend', () => look(justNow()), listening);
  window.addEventListener('pointerdown', press, listening);
  for (const type of ['pointerdown', 'mousedown', 'pointerup', 'mouseup', 'click'] as const) {
    window.addEventListener(type, pass, listening);
  }
  window.addEventListener('click', finish, listening);
  return look;
}

const distance = (a: { x: number; y: number }, b: { x: number; y: number }) =>
  Math.hypot(a.x - b.x, a.y - b.y);
