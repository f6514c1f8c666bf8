import { useEffect } from 'react';

/** Nobody sees what has come, and means it with a press, any sooner. */
export const SEEN_MS = 300;
/** Under the button that has just seen to a row, people expect that of the next one. */
export const EXPECTED_MS = 150;
/** Between two movements of a hand. */
const REST_MS = 100;
/** Further than a hand at rest slips, and nearer than the next button. */
const SLIP_PX = 12;
/** For so long a page glides on after the wheel has turned. */
const GLIDE_MS = 500;
/** To look back on, also where a press arrives late. */
const MOST_CHANGES = 100;

const TEXT = 'textarea, input:not([type=checkbox], [type=radio], [type=file])';
/** Keys that go elsewhere. A menu is also searched by letters. */
const LEADS = /^(Tab|Arrow.+|Home|End|Page.+|\S)$/;
const CONTROL = 'button, a, [role=option], [role^=menuitem]';
/** With what is in it, all that a control says of itself. */
const STATES = ['aria-label', 'aria-busy', 'aria-checked', 'aria-expanded', 'aria-pressed'];

interface Change {
  records: MutationRecord[];
  /** What a press brings up is expected from that press on, though it is drawn later. */
  causedAt: number;
  drawnAt: number;
}

/** What a press would go to, and which change made it so. */
interface Sight {
  thing?: Element | null;
  since: Change;
}

const LONG_AGO: Change = {
  records: [],
  causedAt: Number.NEGATIVE_INFINITY,
  drawnAt: Number.NEGATIVE_INFINITY,
};

/** When the hand last set out for something. */
let lastSetOutAt = Number.NEGATIVE_INFINITY;

export const hasSetOutSince = (time = Number.POSITIVE_INFINITY) => lastSetOutAt > time;

function justNow(): Change {
  const now = performance.now();
  return { records: [], causedAt: now, drawnAt: now };
}

/**
 * A press, Enter or Space counts if what it goes to has been there, and the same, for long enough to be seen, or if the
 * hand has set out for it since. So nobody presses the row that has just moved up or the question that has just come,
 * nor with the second half of a double click what the first has opened. Typing always counts, and so do the clicks of a
 * screen reader. Mounted once.
 */
export function usePresses() {
  useEffect(() => {
    const unmounted = new AbortController();
    const first = { capture: true, signal: unmounted.signal };
    const page = watchPage(first.signal);
    page.tell(followPointer(page, first), followFocus(page, first));
    return () => unmounted.abort();
  }, []);
}

type Page = ReturnType<typeof watchPage>;

/** What has changed there of late. */
function watchPage(signal: AbortSignal) {
  let recent: Change[] = [];
  let looks: ((change: Change) => void)[] = [];
  let led = LONG_AGO;
  let pressedAt: number | undefined;

  function draw(change: Change) {
    if (change.drawnAt < Number.POSITIVE_INFINITY) return;
    change.drawnAt = performance.now();
    for (const look of looks) look(change);
  }
  const observer = new MutationObserver(records => {
    const causedAt = pressedAt ?? performance.now();
    const change = { records, causedAt, drawnAt: Number.POSITIVE_INFINITY };
    recent = [...recent.slice(-MOST_CHANGES), change];
    requestAnimationFrame(() => draw(change));
  });
  observer.observe(document.body, { childList: true, characterData: true, attributes: true, subtree: true });
  signal.addEventListener('abort', () => observer.disconnect());

  return {
    tell(...those: typeof looks) {
      looks = those;
    },
    /** Looks at what a press may find before it has been drawn. */
    catchUp: () => recent.forEach(draw),
    /** Until the next drawing, all that changes is the outcome of a press. */
    expectOutcome({ timeStamp }: Event) {
      pressedAt = timeStamp;
      requestAnimationFrame(() => {
        pressedAt = undefined;
      });
    },
    /** Something has been drawn since. */
    hasAnswered: ({ timeStamp }: Event) =>
      recent.some(({ causedAt, drawnAt }) => causedAt >= timeStamp && drawnAt < Number.POSITIVE_INFINITY),
    /** Not by that press itself. */
    hasTurned: (thing: Element, { timeStamp }: Event) =>
      recent.some(change => change.causedAt > timeStamp && turns(change, thing)),
    /** A text that has just come has taken the focus, and whoever brought it up writes there next. */
    leadsTo(change: Change) {
      led = change;
    },
    lastLead: () => led,
    lastChangeOf: (thing: Element) =>
      recent.findLast(
        change => turns(change, thing) || change.records.some(record => moves(record, thing)),
      ) ?? LONG_AGO,
  };
}

/** A button has become another, if only for as long as it was busy. */
const turns = ({ records }: Change, thing: Element) =>
  thing.matches(CONTROL) &&
  records.some(
    ({ attributeName, target }) =>
      thing.contains(target) && (!attributeName || STATES.includes(attributeName)),
  );

/** It has come, or stands behind a place where something came or went. */
function moves({ target, addedNodes, nextSibling }: MutationRecord, thing: Element) {
  if ([...addedNodes].some(node => node.contains(thing))) return true;
  // Layers lie above the page, and move nothing.
  if (target === document.body || !target.contains(thing) || !nextSibling?.isConnected) return false;
  const isBehind = nextSibling.compareDocumentPosition(thing) & Node.DOCUMENT_POSITION_FOLLOWING;
  return isBehind > 0 || nextSibling.contains(thing);
}

/** Answers how to look at what lies under the pointer after a change. */
function followPointer(page: Page, listening: AddEventListenerOptions) {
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

/** Answers how to look at what has the focus after a change. */
function followFocus(page: Page, listening: AddEventListenerOptions) {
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

/** The same sight, unless something else is there by now, or the same as another. */
function lookAgain(sight: Sight, target: Element | null, change: Change): Sight {
  const thing = target && thingOf(target);
  const isSame = thing === sight.thing && !(thing && turns(change, thing));
  return isSame ? sight : { thing, since: change };
}

/** The control, or else the row, of which this is a part. A label is its control's. */
function thingOf(target: Element) {
  const label = target.closest('label');
  return (
    label?.control ?? target.closest(CONTROL) ?? target.closest('input, textarea, tr, li, article') ?? target
  );
}

const distance = (a: { x: number; y: number }, b: { x: number; y: number }) =>
  Math.hypot(a.x - b.x, a.y - b.y);

/** Nor does it take the focus along. */
function drop(event: Event) {
  event.preventDefault();
  event.stopImmediatePropagation();
}
